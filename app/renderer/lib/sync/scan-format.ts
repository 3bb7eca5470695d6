// Describes times roughly. An unknown time gives an empty string.

const MINUTE_MS = 60_000;
type Maybe<T> = T | null | undefined;

export function formatDuration(ms: Maybe<number>): string {
  if (!isDuration(ms)) return "";
  if (ms < 45_000) return "under a minute";
  const minutes = Math.round(ms / MINUTE_MS);
  if (minutes < 60) return `${Math.max(minutes, 1)} min`;
  // Rounds the rounded minutes again, so 89 minutes read "1 h" and 90 read "2 h".
  const hours = Math.round(minutes / 60);
  return hours < 24 ? `${hours} h` : "over a day";
}

export function formatSince(at: Maybe<number>, now: number): string {
  if (!Number.isFinite(at)) return "";
  const elapsed = now - at!;
  // A time later than `now` gives a negative difference and also reads "just now".
  return elapsed < 10_000 ? "just now" : `${formatDuration(elapsed)} ago`;
}

/** The time that a scan still needs. */
export function formatScanEta(ms: Maybe<number>): string {
  if (!isDuration(ms)) return "";
  if (ms === 0) return "finishing up";
  if (ms < MINUTE_MS) return "under a minute left";
  const minutes = Math.round(ms / MINUTE_MS);
  if (minutes < 10) return `~${minutes} min left`;
  // Steps of five minutes keep the text steady: 47 becomes 45, and 88 becomes 90.
  if (minutes < 90) return `~${5 * Math.round(minutes / 5)} min left`;
  const hours = Math.round(minutes / 60);
  return hours < 24 ? `~${hours} h left` : "over a day left";
}

/**
 * Zero counts as known, while null, undefined, NaN, infinite and negative values don't.
 */
function isDuration(ms: Maybe<number>): ms is number {
  return Number.isFinite(ms) && ms! >= 0;
}
