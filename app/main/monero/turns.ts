// One thing after another for the loaded wallet. Its calls travel on connections of their own and could
// overtake each other: a payment would leave from the wallet that was opened meanwhile.
import { AsyncLocalStorage } from "node:async_hooks";
import { isAnswered } from "../request-errors.js";
import { walletRpcCall } from "./rpc/calls.js";
import { getLiveProgram } from "./running-program.js";

/** After a cut, the program still takes in the blocks that it has. */
const STORE_TIMEOUT_MS = 60_000;

const currentTurn = new AsyncLocalStorage<{ isOver: boolean }>();
let lastTurn: Promise<unknown> = Promise.resolve();
let pauses = 0;

/** Tells whoever waits for the end of a scan whether it was broken off from here. */
export const countPauses = (): number => pauses;

/**
 * Runs whatever changes the loaded wallet or pays from it, once all that came before is over. Work that
 * is in its turn already runs at once.
 */
export function inTurn<T>(work: () => Promise<T>): Promise<T> {
  if (currentTurn.getStore()?.isOver === false) return work();
  const turn = { isOver: false };
  const result = lastTurn.then(() => currentTurn.run(turn, work));
  const end = () => {
    turn.isOver = true;
  };
  lastTurn = result.then(end, end);
  return result;
}

/**
 * Runs the work, in its turn, while the program reads no blocks, and with what it has read saved. The
 * node is out of its reach until the work is over.
 */
export function pauseScan<T>(work: () => Promise<T>): Promise<T> {
  return inTurn(async () => {
    const started = getLiveProgram();
    const program = started?.isReady ? started : null;
    pauses += 1;
    program?.link.cut();
    try {
      if (program) await storeWallet();
      return await work();
    } finally {
      program?.link.join();
    }
  });
}

/** The program answers only once its pass is over. */
async function storeWallet(): Promise<void> {
  try {
    await walletRpcCall({ method: "store", timeoutMs: STORE_TIMEOUT_MS });
  } catch (error) {
    // Also that there is no wallet to save.
    if (!isAnswered(error)) throw error;
  }
}
