// A wallet begins to read the chain as soon as it is open, and answers nobody until that is over. What it knows
// already is to be shown first.
import { getLiveProgram } from "../running-program.js";

/** For a page that doesn't ask for the reading to begin. */
const LIMIT_MS = 5_000;

let end = (): void => {};

/** To be called before a wallet is loaded. */
export function beginFirstLook(): void {
  endFirstLook();
  const isOver = new Promise<void>((resolve) => {
    end = resolve;
    setTimeout(resolve, LIMIT_MS).unref();
  });
  void getLiveProgram()?.link.holdBlocks(() => isOver);
}

/** Lets the wallet read the chain. */
export function endFirstLook(): void {
  end();
}
