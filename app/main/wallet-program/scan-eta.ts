// Estimates how long a scan of the chain still takes. It gives no number that the readings don't support: an
// absent estimate is better than a wrong one.

const SCAN_ETA_DEFAULTS = {
  /** Trailing window over which the rate is measured. */
  windowMs: 60_000,
  /** The readings must span this long before a rate is given. */
  minSpanMs: 8_000,
  minSamples: 3,
  /** A gap longer than this between two readings starts a new run. */
  maxSampleAgeMs: 45_000,
  /** When the height hasn't risen for longer than this, the rate and the remaining time are withdrawn. */
  noProgressMs: 30_000,
};

export interface ScanEstimate {
  etaMs: number | null;
  blocksRemaining: number | null;
  blocksPerSec: number | null;
}

export const NO_ESTIMATE: Readonly<ScanEstimate> = Object.freeze({
  etaMs: null,
  blocksRemaining: null,
  blocksPerSec: null,
});

const isHeight = (value: number | null | undefined): value is number =>
  Number.isFinite(value) && value! > 0;

export function createScanEta(options: Partial<typeof SCAN_ETA_DEFAULTS> = {}) {
  const limits = { ...SCAN_ETA_DEFAULTS, ...options };
  let readings: { height: number; at: number }[] = [];
  let lastTarget: number | null = null;
  let lastRiseAt = 0;

  function estimate(now = Date.now()): ScanEstimate {
    const first = readings[0];
    const newest = readings.at(-1);
    if (!first || !newest || now - newest.at > limits.maxSampleAgeMs || !lastTarget) {
      return NO_ESTIMATE;
    }
    const blocksRemaining = Math.max(0, lastTarget - newest.height);
    const span = newest.at - first.at;
    const advance = newest.height - first.height;
    const measurable =
      readings.length >= limits.minSamples && span >= limits.minSpanMs && advance > 0;
    const blocksPerSec = measurable ? (advance / span) * 1000 : null;
    // This applies at the last block too: what the wallet does there can take minutes.
    if (now - lastRiseAt > limits.noProgressMs) return { ...NO_ESTIMATE, blocksRemaining };
    if (blocksRemaining === 0) return { etaMs: 0, blocksRemaining, blocksPerSec };
    if (!measurable) return { ...NO_ESTIMATE, blocksRemaining };
    return { etaMs: Math.round((blocksRemaining / advance) * span), blocksRemaining, blocksPerSec };
  }

  return {
    estimate,
    reset(): void {
      readings = [];
      lastTarget = null;
    },
    sample(
      height: number | null | undefined,
      target: number | null | undefined,
      now = Date.now(),
    ): ScanEstimate {
      if (isHeight(target)) lastTarget = target;
      // A restored wallet reports 0 until its first batch lands far up the chain.
      if (!isHeight(height)) return estimate(now);

      const previous = readings.at(-1);
      const continues =
        previous &&
        height >= previous.height &&
        now >= previous.at &&
        now - previous.at <= limits.maxSampleAgeMs;
      if (!continues) readings = [];
      if (!continues || height > previous.height) lastRiseAt = now;
      // The time before the first rise doesn't belong to the scan.
      if (readings.length === 1 && readings[0]!.height === height) readings = [];
      readings.push({ height, at: now });
      while (readings.length > 2 && readings[0]!.at < now - limits.windowMs) readings.shift();
      return estimate(now);
    },
  };
}
