// A wallet begins to read the chain as soon as it is open, and answers no call until that is over. What it knows
// already is to be shown first.
import { getLiveProgram } from "../running-program.js";

/** For a page that doesn't ask for the reading to begin. */
const LIMIT_MS = 5_000;

let end = (): void => {};

/** Loads a wallet, which reads no new blocks until it has been looked at. */
export async function loadForFirstLook<T>(load: () => Promise<T>): Promise<T> {
  endFirstLook();
  const isOver = new Promise<void>((resolve) => (end = resolve));
  const endThis = end;
  void getLiveProgram()?.link.holdBlocks(() => isOver);
  try {
    return await load();
  } finally {
    // Only now, since a large wallet can take longer than this to open.
    setTimeout(endThis, LIMIT_MS).unref();
  }
}

/** Lets the wallet read the chain. */
export function endFirstLook(): void {
  end();
}
