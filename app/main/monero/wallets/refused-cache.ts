// Opens a wallet without its cache if the program refuses that. It is damaged, or was left next to the keys of another
// wallet by someone who has copied only one of the two files.
import { rmSync, statSync } from "node:fs";
import { moveFile } from "../../../shell/index.js";
import { isAnswered } from "../../request-errors.js";
import { markFile } from "../../wallet-program/file-mark.js";
import { markPendingFullScan } from "../../wallets/pending-full-scans.js";
import { getLiveProgram } from "../running-program.js";
import { isFromOldProgram, isUnexplained } from "./open-failure.js";
import { setCacheAside } from "./wallet-files.js";

/** `open` makes the program open the wallet. */
export async function openDespiteCache<T>(walletFile: string, open: () => Promise<T>): Promise<T> {
  try {
    return await open();
  } catch (error) {
    const cache = describeCache(walletFile);
    if (!isUnexplained(error) || !cache) throw error;
    // The file may only have been unreadable for a moment, or is still being copied.
    return await open().catch(async (later) => {
      if (!isUnexplained(later) || describeCache(walletFile) !== cache) throw later;
      const refusedByVersion = isFromOldProgram(later) ? getLiveProgram()?.version : undefined;
      return openWithoutCache(walletFile, open, refusedByVersion);
    });
  }
}

async function openWithoutCache<T>(
  walletFile: string,
  open: () => Promise<T>,
  refusedByVersion: number | undefined,
): Promise<T> {
  const kept = setCacheAside(walletFile);
  try {
    const reply = await open();
    const scan = { chain: "monero", walletFile, startedAt: Date.now() } as const;
    markPendingFullScan({ ...scan, refusedByVersion });
    removeProgramsCopy(walletFile, kept);
    return reply;
  } catch (error) {
    // The cache wasn't the reason. Without an answer, the program may still open the wallet and save a new one.
    if (isAnswered(error)) moveFile(kept, walletFile);
    throw error;
  }
}

/** Changes while the file is being written. "" if it is missing or can't be read. */
function describeCache(walletFile: string): string {
  try {
    const { size, mtimeMs } = statSync(walletFile);
    return [markFile(walletFile), size, mtimeMs].join();
  } catch {
    return "";
  }
}

/** The program copies a cache that it can't decrypt, and the copy would be listed as a wallet. */
function removeProgramsCopy(walletFile: string, cache: string): void {
  const copy = `${walletFile}.unportable`;
  try {
    if (markFile(copy) === markFile(cache)) rmSync(copy);
  } catch (error) {
    console.warn("[monero] the copy of a refused cache remains:", (error as Error).message);
  }
}
