/**
 * Never lets two runs overlap. All that ask while one is under way share a single further run: the current one
 * may have read the world from before what they ask for.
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
