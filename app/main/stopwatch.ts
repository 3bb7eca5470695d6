// Times how long something has been so without a break, for claims that have to last before they are believed.

/**
 * After a longer gap, as when the computer slept or its clock was set, the time starts over. The rarest regular checks
 * are 5 minutes apart.
 */
const MAX_GAP_MS = 6 * 60_000;

export function createStopwatch(now: () => number = Date.now) {
  const runs = new Map<string, { since: number; seenAt: number }>();
  return {
    /** Must be called each time it is seen to be so. Returns for how many milliseconds it has been. */
    see(key: string): number {
      const seenAt = now();
      const run = runs.get(key);
      const goesOn = run !== undefined && Math.abs(seenAt - run.seenAt) <= MAX_GAP_MS;
      const since = goesOn ? run.since : seenAt;
      runs.set(key, { since, seenAt });
      return seenAt - since;
    },
    /** Called when it is no longer so. */
    reset(key: string): void {
      runs.delete(key);
    },
  };
}

export type Stopwatch = ReturnType<typeof createStopwatch>;
