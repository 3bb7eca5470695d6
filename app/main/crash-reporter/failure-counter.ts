import type { ErrorRecord } from "./error-record.js";

const MAX_FAILURES = 500;

/** Returns how often a failure has occurred since the start, including this time. */
export function createFailureCounter() {
  const counts = new Map<string, number>();
  return (source: string, { stack, message }: ErrorRecord): number => {
    // The text of an error in a loop often holds a number that changes each time.
    const failure = `${source} ${(stack ?? message).replace(/\d+/g, "0")}`;
    const count = (counts.get(failure) ?? 0) + 1;
    if (counts.size === MAX_FAILURES) counts.clear();
    counts.set(failure, count);
    return count;
  };
}
