/**
 * Never lets two runs overlap. All calls during a run share a single further run, because the current one may
 * already have read data from before the change that they want to see.
 */
export function coalesced(run: () => Promise<void>): () => Promise<void> {
  let current: Promise<void> | null = null;
  let next: Promise<void> | null = null;

  function start(): Promise<void> {
    next = null;
    current = run().finally(() => (current = null));
    return current;
  }

  return () => {
    if (!current && !next) return start();
    next ??= Promise.allSettled([current]).then(start);
    return next;
  };
}
