// A wallet starts reading the chain as soon as it is open, and answers no calls until that is over. This delays
// it, so that the page can first show what the wallet already knows, and the node can be checked.
import { getLiveProgram } from "../running-program.js";
import { countNodeBlocks } from "./node-height.js";
import { refuseShorterChain } from "./other-chain.js";

/** The reading begins after this time even if the page never asks for it. */
const LIMIT_MS = 5_000;

const IS_OVER = (): void => {};
let end = IS_OVER;

/** Loads a wallet, which reads no new blocks until the first look is over. */
export async function loadForFirstLook<T>(load: () => Promise<T>): Promise<T> {
  end();
  const isOver = new Promise<void>((resolve) => (end = resolve));
  const endThis = end;
  void getLiveProgram()?.link.holdBlocks(() => isOver);
  try {
    return await load();
  } finally {
    // The time only starts now, because a large wallet can take longer than this to open.
    setTimeout(() => {
      if (end === endThis) endFirstLook().catch(() => {});
    }, LIMIT_MS).unref();
  }
}

/**
 * Lets the wallet read the chain. Throws if its node is still far behind, as in its first days: the program would forget
 * the blocks that it has read, and later list their payments twice.
 */
export async function endFirstLook(): Promise<void> {
  if (end === IS_OVER) return;
  const endThis = end;
  const nodeHeight = await countNodeBlocks();
  // Without an answer, the program can't read anything either.
  if (!nodeHeight || end !== endThis) return;
  refuseShorterChain(nodeHeight, getLiveProgram()?.openHeight ?? 0);
  endThis();
  end = IS_OVER;
}
