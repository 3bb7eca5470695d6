// The wallet program only saves what it has read when it is told to, and computers lose power.
import { isTooLow } from "../lost-blocks.js";
import { jsonRpcCall } from "../rpc/calls.js";
import type { Program } from "../running-program.js";
import { inTurn, pauseScan } from "../turns.js";
import type { Evidence } from "./evidence.js";

const STORE_EVERY_MS = 60_000;
const STORE_TIMEOUT_MS = 20_000;
/** During a scan a save costs more: the program has to disconnect from its node, and resumes later. */
const SCAN_SAVE_EVERY_MS = 10 * 60_000;

/** Returns a function that saves the wallet if it is time and there is anything new to save. */
export function createSaves(program: Program, isGivenUp: () => boolean) {
  // Opening a wallet also writes it.
  let lastSaveAt = performance.now();
  let savedHeight: number | null = null;

  async function saveWithinScan(): Promise<void> {
    await inTurn(async () => {
      // By the time its turn has come, another wallet may be open.
      if (!isGivenUp()) await pauseScan(async () => {});
    });
  }

  /** Never rejects. */
  async function attempt(save: () => Promise<unknown>): Promise<void> {
    try {
      await save();
    } catch (error) {
      if (!isGivenUp()) console.warn("[monero] periodic store failed:", (error as Error).message);
    }
  }

  return async ({ walletHeight, fetchedHeight }: Evidence): Promise<void> => {
    // The pause ends the program instead of saving such a wallet.
    if (walletHeight && isTooLow(program, walletHeight)) return attempt(saveWithinScan);
    const height = walletHeight ?? fetchedHeight;
    const everyMs = walletHeight ? STORE_EVERY_MS : SCAN_SAVE_EVERY_MS;
    if (!height || height === savedHeight || performance.now() - lastSaveAt < everyMs) return;
    lastSaveAt = performance.now();
    savedHeight = height;
    const { rpcUrl: url } = program;
    const call = { url, method: "store", params: {}, timeoutMs: STORE_TIMEOUT_MS };
    await attempt(() => (walletHeight ? jsonRpcCall(call) : saveWithinScan()));
  };
}
