// Work for which nobody has to touch the window, and which a lock or a restart would cut off.

let running = 0;

export const isWorkUnattended = () => running > 0;

/** Until it has settled, the page neither locks by itself nor offers a restart. */
export async function workUnattended<T>(work: () => Promise<T>): Promise<T> {
  running += 1;
  try {
    return await work();
  } finally {
    running -= 1;
  }
}
