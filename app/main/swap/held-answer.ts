export interface Loaded<Value> {
  value: Value;
  /** How long it serves before it is loaded again. */
  lifeMs: number;
}

/** Loads a value when it is first wanted and whenever it has aged, once for all who want it meanwhile. */
export function createHeldAnswer<Value>(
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
    /** Fails as the loading does, and then holds nothing new. */
    async get({ fresh = false } = {}): Promise<Value> {
      const at = now();
      // A clock that was set back would make a value last for long.
      if (!fresh && held && at >= held.since && at < held.until) return held.value;
      running ??= loadAndHold().finally(() => (running = null));
      return running;
    },
    /** The next one who wants the value has it loaded again. */
    expire(): void {
      held = null;
    },
  };
}
