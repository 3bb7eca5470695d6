// Work that runs without the user's input, and that a lock or a restart would interrupt.

let running = 0;

export const isWorkUnattended = () => running > 0;

/** Until `work` has settled, the page neither locks automatically nor offers a restart. */
export async function workUnattended<T>(work: () => Promise<T>): Promise<T> {
  running += 1;
  try {
    return await work();
  } finally {
    running -= 1;
  }
}
