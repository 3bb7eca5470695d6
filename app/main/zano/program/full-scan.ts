// The mark of a restore or rescan that has not been seen to finish. It lives in the configuration, so
// that a scan interrupted by a restart of the application still counts as one.
import path from "node:path";
import { getConfig, setConfig } from "../../config/config.js";
import { getLastStartedWalletFile } from "./program.js";

/** Whether such a scan is outstanding for the wallet opened last, or for any before the first one. */
export function pendingFullScanActive(): boolean {
  try {
    const { chain = "zano", walletFile, startedAt } = getConfig().pendingFullScan ?? {};
    if (chain !== "zano" || !walletFile || startedAt === 0) return false;
    const opened = getLastStartedWalletFile();
    return !opened || path.resolve(opened) === path.resolve(walletFile);
  } catch {
    return false;
  }
}

/** The wallet itself decided to read the chain again. */
export function markSelfDeclaredFullScan(): void {
  mark(Date.now());
}

/** The wallet has lost what it had read: it won't be right again by reading on. */
export function markOwedRescan(): void {
  mark(0);
}

function mark(startedAt: number): void {
  const walletFile = getLastStartedWalletFile();
  try {
    if (!walletFile || getConfig().pendingFullScan?.walletFile) return;
    setConfig({ pendingFullScan: { chain: "zano", walletFile, startedAt } });
  } catch (error) {
    console.warn("[sw] full scan not recorded:", (error as Error).message);
  }
}
