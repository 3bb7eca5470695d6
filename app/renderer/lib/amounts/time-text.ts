// Formats points in time for the user's locale, and the time left until one.
const MINUTE_MS = 60_000;

const time = new Intl.DateTimeFormat(undefined, { hour: "2-digit", minute: "2-digit" });
const date = new Intl.DateTimeFormat(undefined, {
  day: "numeric",
  month: "short",
  year: "numeric",
});
const day = new Intl.DateTimeFormat(undefined, { month: "short", day: "numeric" });

/** `moment` is in epoch milliseconds. The date is left out if it is today. */
export function clockText(moment: number): string {
  const isToday = new Date(moment).toDateString() === new Date().toDateString();
  return isToday ? time.format(moment) : dateText(moment);
}

/** The date in lists where the year is obvious. */
export function dayText(moment: number): string {
  return day.format(moment);
}

/** The date of something that may be long ago. The year is left out if it is the current one. */
export function pastDayText(moment: number): string {
  const isThisYear = new Date(moment).getFullYear() === new Date().getFullYear();
  return (isThisYear ? day : date).format(moment);
}

export function dateText(moment: number): string {
  return `${date.format(moment)}, ${time.format(moment)}`;
}

/** "30 minutes", and at least one; "" without a moment. */
export function minutesUntil(moment: number | undefined, now = Date.now()): string {
  const left = (moment ?? NaN) - now;
  if (!Number.isFinite(left)) return "";
  const minutes = Math.max(Math.ceil(left / MINUTE_MS), 1);
  return minutes === 1 ? "1 minute" : `${minutes} minutes`;
}
