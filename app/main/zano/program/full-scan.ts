// Whether a wallet, usually the one that was started last, still needs a scan of the whole chain.
import { findPendingFullScan, markPendingFullScan } from "../../wallets/pending-full-scans.js";
import { getLastStartedWalletFile } from "./program.js";

/** True when such a scan has begun and hasn't finished. */
export function pendingFullScanActive(walletFile = getLastStartedWalletFile()): boolean {
  const scan = walletFile ? findPendingFullScan({ chain: "zano", walletFile }) : null;
  return scan !== null && scan.startedAt !== 0;
}

/** Called for a wallet that has read nothing, perhaps because its history was damaged. */
export function markFullScan(walletFile: string): void {
  const wallet = { chain: "zano", walletFile } as const;
  const scan = findPendingFullScan(wallet);
  if (scan && !scan.isUnchanged) return;
  markPendingFullScan({ ...wallet, startedAt: Date.now() });
}
