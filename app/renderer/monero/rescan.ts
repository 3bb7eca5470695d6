// Scans of the whole chain: those that the user starts in Settings, and the end of one that was still pending.
import { isSameWalletFile } from "../lib/page/same-wallet-file.js";
import { createPendingFullScan } from "../lib/wallet-program/full-scan.js";
import { initRescanDialog, type RescanRequest } from "../lib/wallet-program/rescan-dialog.js";
import { kickPostUnlockRefresh } from "./backend/refresh.js";
import { TOLERANCE_BLOCKS } from "./constants.js";
import { currentWallet, isUnlocked, onSessionChange, state } from "./state.js";

const fullScan = createPendingFullScan({
  chain: "monero",
  session: { isUnlocked, onSessionChange },
  isOpenWallet: (walletFile) => isSameWalletFile(walletFile, state.currentWalletFile),
  toleranceBlocks: TOLERANCE_BLOCKS,
});

/**
 * Returns whether the open wallet has just finished a pending scan. Its balance and history must then be
 * reloaded.
 */
export const { finishPendingFullScan } = fullScan;

export function initRescanUi(): void {
  initRescanDialog({
    ...currentWallet,
    rescan,
  });
}

/** Returns what went wrong, or "". The scan itself runs afterwards, and can be left at any time. */
async function rescan({ walletFile, say }: RescanRequest): Promise<string> {
  say("Starting the scan…");
  const answer = await monero.rescan({ walletFile }).catch(({ message }: Error) => ({
    ok: false as const,
    error: message,
  }));
  if (!answer.ok) return `Rescan failed: ${answer.error}`;
  // The main process has already recorded the pending scan.
  fullScan.invalidatePendingScanCache();
  kickPostUnlockRefresh();
  return "";
}
