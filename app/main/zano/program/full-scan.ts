// Whether the wallet that was started last owes a scan of the whole chain.
import { findPendingFullScan, markPendingFullScan } from "../../wallets/pending-full-scans.js";
import { getLastStartedWalletFile } from "./program.js";

/** Whether such a scan has begun and is outstanding. */
export function pendingFullScanActive(): boolean {
  const walletFile = getLastStartedWalletFile();
  const scan = walletFile ? findPendingFullScan({ chain: "zano", walletFile }) : null;
  return scan !== null && scan.startedAt !== 0;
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
  if (!walletFile || findPendingFullScan({ chain: "zano", walletFile })) return;
  markPendingFullScan({ chain: "zano", walletFile, startedAt });
}
