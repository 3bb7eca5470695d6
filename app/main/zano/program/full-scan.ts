// Whether a wallet, usually the one that was started last, still needs a scan of the whole chain.
import { findPendingFullScan, markPendingFullScan } from "../../wallets/pending-full-scans.js";
import { getLastStartedWalletFile } from "./program.js";

/** True when such a scan has begun and hasn't finished. */
export function pendingFullScanActive(walletFile = getLastStartedWalletFile()): boolean {
  const scan = walletFile ? findPendingFullScan({ chain: "zano", walletFile }) : null;
  return scan !== null && scan.startedAt !== 0;
}

/** Called when the wallet has decided by itself to read the whole chain again. */
export function markSelfDeclaredFullScan(): void {
  mark(Date.now());
}

/** Called when the wallet has lost blocks that it had read: reading on doesn't bring them back. */
export function markDueRescan(): void {
  mark(0);
}

function mark(startedAt: number): void {
  const walletFile = getLastStartedWalletFile();
  const scan = walletFile && findPendingFullScan({ chain: "zano", walletFile });
  if (!walletFile || (scan && !scan.isUnchanged)) return;
  markPendingFullScan({ chain: "zano", walletFile, startedAt });
}
