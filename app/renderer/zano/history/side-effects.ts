// What the page learns from every answer about the history, whichever rows it shows.
import { getConfirmations, toFiniteNumber } from "../../lib/amounts/confirmations.js";
import { createLogger } from "../../lib/logger.js";
import { readItem, writeItem } from "../../lib/page/page-storage.js";
import { $ } from "../../lib/ui/dom.js";
import { CONFIRMATION_THRESHOLD } from "../constants.js";
import { state, type LockedUnlock } from "../state.js";
import { renderSidebarAccountCard } from "../wallet/balances/sidebar-card.js";
import {
  getResultWalletHeight,
  getTransferKey,
  getTransferSubtransfers,
  type RecentTxs,
  type Transfer,
} from "./transfer.js";
import { keepUnconfirmed } from "./waiting-payments.js";

const LAST_INCOME_KEY = "zano_wallet_last_income_ts";
/** The maximum age of a payment that is announced as new, if none was ever announced here. */
const FIRST_INCOME_AGE_SECONDS = 120;

const log = createLogger("wallet");

/** Only the newest transfers show whether any is still pending. */
export function processHistorySideEffects(
  answer: RecentTxs,
  transfers: Transfer[],
  isNewest = true,
): void {
  state.walletHeight = getResultWalletHeight(answer) ?? state.walletHeight;
  if (isNewest) {
    state.lockedUnlock = computeLockedUnlock(transfers);
    keepUnconfirmed(transfers);
  }
  renderSidebarAccountCard();
  announceIncome(transfers);
  state.historyInitialized = true;
}

function computeLockedUnlock(transfers: Transfer[]): LockedUnlock | null {
  const remaining = transfers
    .filter((transfer) => !transfer.is_failed)
    .map((transfer) => CONFIRMATION_THRESHOLD - getConfirmations(transfer, state.walletHeight))
    .filter((blocks) => blocks > 0);
  if (!remaining.length) return null;
  const blocksRemaining = Math.max(...remaining);
  return { blocksRemaining, pendingCount: remaining.length, computedAtMs: Date.now() };
}

function announceIncome(transfers: Transfer[]): void {
  // Until a block holds a payment, its sender can still take it back.
  const incoming = transfers.filter(
    (transfer) =>
      transfer.height && getTransferSubtransfers(transfer).some(({ isIncome }) => isIncome),
  );
  const lastAnnounced =
    toFiniteNumber(readItem(LAST_INCOME_KEY)) ||
    Math.floor(Date.now() / 1000) - FIRST_INCOME_AGE_SECONDS;
  const unseen = incoming.filter((transfer) => !state.knownIncomeTxs.has(getTransferKey(transfer)));
  const fresh = unseen.filter(({ timestamp }) => !timestamp || timestamp > lastAnnounced);

  for (const transfer of unseen) state.knownIncomeTxs.add(getTransferKey(transfer));
  for (const { tx_hash } of fresh) log.info("incoming tx detected", tx_hash);
  if (fresh.length) glow();
  const newest = Math.max(0, ...incoming.map(({ timestamp = 0 }) => timestamp));
  if (newest) writeItem(LAST_INCOME_KEY, String(newest));
}

/** Lights up the wallet view for a moment, now or as soon as the user opens it. */
function glow(): void {
  const view = $("walletView");
  view.classList.add("recvGlow");
  // Otherwise, opening the view again would look like another payment.
  view.onanimationend = view.onanimationcancel = ({ animationName }) => {
    if (animationName === "recvGlow") view.classList.remove("recvGlow");
  };
}
