// Scans of the chain: those that the user starts in Settings, and the end of one that was still pending.
import { isSameWalletFile } from "../lib/page/same-wallet-file.js";
import { $, setText } from "../lib/ui/dom.js";
import { createPendingFullScan } from "../lib/wallet-program/full-scan.js";
import { initRescanDialog, type RescanRequest } from "../lib/wallet-program/rescan-dialog.js";
import { kickPostUnlockRefresh } from "./backend/refresh.js";
import { TOLERANCE_BLOCKS } from "./constants.js";
import { readRestoreHeight, RESTORE_HEIGHT_HINT } from "./session/restore-height.js";
import { currentWallet, isUnlocked, onSessionChange, state } from "./state.js";

const describeOldestBlock = (height: string) =>
  `Block ${height} contains the oldest payment in your history. If older ones are missing, enter an earlier block, or leave the field empty to read the whole chain, which can take many hours.`;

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
    prepare: proposeHeight,
    checkFields,
    rescan,
  });
}

/** The block of the oldest known payment; "" if there is none. */
export function findOldestBlock(): string {
  const blocks = state.transfers.flatMap(({ height }) => height || []);
  // The times of neighbouring blocks may be in another order.
  const [oldest = ""] = blocks.sort((one, other) => one - other);
  return String(oldest);
}

/** Reading the whole chain takes many hours. */
function proposeHeight(): void {
  const height = findOldestBlock();
  $<HTMLInputElement>("rescanHeight").value = height;
  setText($("rescanHeightHint"), height ? describeOldestBlock(height) : RESTORE_HEIGHT_HINT);
}

const readHeight = () => readRestoreHeight($<HTMLInputElement>("rescanHeight").value);

function checkFields(): string {
  try {
    readHeight();
    return "";
  } catch (error) {
    return (error as Error).message;
  }
}

/** Returns what went wrong, or "". The scan itself runs afterwards, and can be left at any time. */
async function rescan({ password, say }: RescanRequest): Promise<string> {
  say("Starting the scan…");
  const restoreHeight = readHeight();
  const answer = await monero.rescan({ password, restoreHeight }).catch(({ message }: Error) => ({
    ok: false as const,
    error: message,
  }));
  if (!answer.ok) return `Rescan failed: ${answer.error}`;
  // The main process has already recorded the pending scan.
  fullScan.invalidatePendingScanCache();
  kickPostUnlockRefresh();
  return "";
}
