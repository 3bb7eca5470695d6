// A wallet starts reading the chain as soon as it is open, and answers no calls until that is over. This delays
// it, so that the page can first show what the wallet already knows.
import { getLiveProgram } from "../running-program.js";

/** The reading begins after this time even if the page never asks for it. */
const LIMIT_MS = 5_000;

let end = (): void => {};

/** Loads a wallet, which reads no new blocks until the first look is over. */
export async function loadForFirstLook<T>(load: () => Promise<T>): Promise<T> {
  endFirstLook();
  const isOver = new Promise<void>((resolve) => (end = resolve));
  const endThis = end;
  void getLiveProgram()?.link.holdBlocks(() => isOver);
  try {
    return await load();
  } finally {
    // The time only starts now, because a large wallet can take longer than this to open.
    setTimeout(endThis, LIMIT_MS).unref();
  }
}

/** Lets the wallet read the chain. */
export function endFirstLook(): void {
  end();
}
