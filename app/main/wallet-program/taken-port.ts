// Another program may take a free port after it was chosen and before the wallet program listens on it.

const MAX_RETRIES = 3;
const PORT_TAKEN_CODE = "EADDRINUSE";

/** Calls `start` again when it throws a `portTakenError`. It has to choose a port each time. */
export async function retryOnTakenPort<T>(start: () => Promise<T>): Promise<T> {
  for (let retries = 0; ; retries++) {
    try {
      return await start();
    } catch (error) {
      const isTaken = (error as NodeJS.ErrnoException).code === PORT_TAKEN_CODE;
      if (!isTaken || retries === MAX_RETRIES) throw error;
    }
  }
}

export function portTakenError(message: string): Error & { code: string } {
  return Object.assign(new Error(message), { code: PORT_TAKEN_CODE });
}
