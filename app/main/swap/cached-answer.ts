export interface Loaded<Value> {
  value: Value;
  /** How long the value is cached. */
  lifeMs: number;
}

/** Loads a value on first use and again once it is stale. Concurrent callers share one request. */
export function createCachedAnswer<Value>(
  load: () => Promise<Loaded<Value>>,
  now: () => number = Date.now,
) {
  let held: { value: Value; since: number; until: number } | null = null;
  let running: Promise<Value> | null = null;

  async function loadAndHold(): Promise<Value> {
    const { value, lifeMs } = await load();
    held = { value, since: now(), until: now() + lifeMs };
    return value;
  }

  return {
    /** Rejects if loading fails, and then caches nothing new. */
    async get({ fresh = false } = {}): Promise<Value> {
      const at = now();
      // After the clock was set back, a value would otherwise stay cached for too long.
      if (!fresh && held && at >= held.since && at < held.until) return held.value;
      running ??= loadAndHold().finally(() => (running = null));
      return running;
    },
    /** Makes the next caller load the value again. */
    expire(): void {
      held = null;
    },
  };
}
