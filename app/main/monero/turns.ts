// Runs one operation after another on the loaded wallet. Its calls use separate connections and could overtake
// each other: a payment might be made from a wallet that was opened in the meantime.
import { AsyncLocalStorage } from "node:async_hooks";
import { isAnswered } from "../request-errors.js";
import { sendSignal } from "../wallet-program/child-process.js";
import { refusalCodeOf } from "../wallet-program/json-rpc.js";
import { hasLostBlocks } from "./lost-blocks.js";
import { walletRpcCall } from "./rpc/calls.js";
import { NO_WALLET_CODE } from "./rpc/refusal-codes.js";
import { getLiveProgram, type Program } from "./running-program.js";
import { isWalletOpen } from "./sync/wallet-open.js";

/** After a cut, the program still processes the blocks that it has. */
const STORE_TIMEOUT_MS = 60_000;

const currentTurn = new AsyncLocalStorage<{ isOver: boolean }>();
let lastTurn: Promise<unknown> = Promise.resolve();
let pauses = 0;

/** Shows a caller that waits for the end of a scan whether the scan was interrupted from here. */
export const countPauses = (): number => pauses;

/**
 * Runs work that changes the loaded wallet or pays from it, after everything that was queued before. Work that
 * is called within a turn runs at once.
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
 * Runs the work in its turn, while the program reads no blocks, and after it has saved what it has read. The
 * program can't reach its node until the work is done.
 */
export function pauseScan<T>(work: () => Promise<T>): Promise<T> {
  return inTurn(async () => {
    const started = getLiveProgram();
    const program = started?.isReady ? started : null;
    pauses += 1;
    program?.link.cut();
    let isWhole = true;
    try {
      if (program) isWhole = await storeWallet(program);
      return await work();
    } finally {
      program?.link.join();
      // The page opens the wallet again, as it was saved last.
      if (!isWhole && isWalletOpen()) sendSignal(program!.child, "SIGKILL", "monero");
    }
  });
}

/**
 * The program only answers once its current pass is over. Returns false for a wallet that has lost its blocks, which
 * isn't saved.
 */
async function storeWallet(program: Program): Promise<boolean> {
  try {
    if (await hasLostBlocks(program, STORE_TIMEOUT_MS)) return false;
    await walletRpcCall({ method: "store", timeoutMs: STORE_TIMEOUT_MS });
  } catch (error) {
    // An answer is enough: the work can go on, and there may be no wallet to save.
    if (!isAnswered(error)) throw error;
    if (refusalCodeOf(error) !== NO_WALLET_CODE) {
      console.warn("[monero] the wallet can't be saved:", (error as Error).message);
    }
  }
  return true;
}
