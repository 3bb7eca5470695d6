// Scans of the chain: those that the user starts in Settings, and the end of one that was still pending.
import { SPARE_BLOCKS } from "../../contract/monero-blocks.js";
import { isSameWalletFile } from "../lib/page/same-wallet-file.js";
import { rememberListedSends } from "../lib/send/send-attempts.js";
import { $, setText } from "../lib/ui/dom.js";
import { createPendingFullScan } from "../lib/wallet-program/full-scan.js";
import { initRescanDialog, type RescanRequest } from "../lib/wallet-program/rescan-dialog.js";
import { kickPostUnlockRefresh } from "./backend/refresh.js";
import { TOLERANCE_BLOCKS, XMR } from "./constants.js";
import { isIncoming, mayStillArrive } from "./history/row-words.js";
import { confirmAmountText } from "./send/payment.js";
import { readRestoreHeight, RESTORE_HEIGHT_HINT } from "./session/restore-height.js";
import { currentWallet, isUnlocked, onSessionChange, state } from "./state.js";

const EARLIER_HINT =
  "If older ones are missing, enter an earlier block, or leave the field empty to read the whole chain, which can take many hours.";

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
  const oldest = findOldestBlock();
  // On the chain that the wallet is about to read, the same payment may be in an earlier block.
  const isOtherChain = Boolean(state.program.chainProblem);
  const height = isOtherChain ? Math.max(Number(oldest) - SPARE_BLOCKS, 0) : Number(oldest);
  $<HTMLInputElement>("rescanHeight").value = height ? String(height) : "";
  const description = isOtherChain
    ? `Block ${height} is a month before the oldest payment in your history.`
    : `Block ${height} contains the oldest payment in your history.`;
  setText($("rescanHeightHint"), height ? `${description} ${EARLIER_HINT}` : RESTORE_HEIGHT_HINT);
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
  state.isStartingOver = true;
  try {
    await rememberListedSends(listUncertainSends());
    const answer = await monero.rescan({ password, restoreHeight });
    if (!answer.ok) return `Rescan failed: ${answer.error}`;
  } catch (error) {
    return `Rescan failed: ${(error as Error).message}`;
  } finally {
    state.isStartingOver = false;
  }
  // The main process has already recorded the pending scan.
  fullScan.invalidatePendingScanCache();
  kickPostUnlockRefresh();
  return "";
}

/** The payments that the wallet may not find again, although they have gone out. */
function listUncertainSends() {
  const { transfers, program, currentWalletFile: wallet } = state;
  return transfers
    .filter((transfer) => !isIncoming(transfer))
    .filter((transfer) => program.chainProblem || mayStillArrive(transfer))
    .flatMap(({ txid: txId = "", timestamp = 0, destinations = [] }) =>
      destinations.map(({ address: recipient, amount }) => ({
        wallet,
        recipient,
        assetId: XMR.ticker,
        amount: confirmAmountText(BigInt(amount)),
        txId,
        madeAt: timestamp * 1000,
      })),
    );
}
