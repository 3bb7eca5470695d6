// For a moment, the wallet program may not show the open wallet as it is. The page has to wait that long.

let shown = Promise.resolve();

/** Resolves once the wallet program shows the whole wallet. */
export const whenWhole = (): Promise<void> => shown;

/** Call this within a turn, so that there is only one such work at a time. */
export async function whileNotWhole<T>(work: () => Promise<T>): Promise<T> {
  let tellShown = () => {};
  shown = new Promise((resolve) => (tellShown = resolve));
  try {
    return await work();
  } finally {
    tellShown();
  }
}
