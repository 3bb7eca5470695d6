// Refreshes everything that the page shows of its wallet. The engine reports every change with its whole
// state; history and address are only reloaded if they may have changed.
import type { BitcoinState } from "../../../contract/records/bitcoin.js";
import { coalesced } from "../../lib/coalesced.js";
import { createListeners } from "../../lib/listeners.js";
import { setConnectionPhase } from "../../lib/page/connection-pill.js";
import { initPaymentButtons } from "../../lib/page/payment-buttons.js";
import { initEmptyRestore } from "../../lib/seed/empty-restore.js";
import { flashButtonText } from "../../lib/ui/button-flash.js";
import { $ } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { isOfCurrentWallet } from "../current-record.js";
import { forgetRowActions } from "../history/row-actions.js";
import { forgetHistory, initHistory, redrawHistory, refreshHistory } from "../history/rows.js";
import { keepBtcPriceRecent, loadBtcPrice, onPriceChange } from "../price.js";
import { forgetAddress, loadAddress } from "../receive/index.js";
import { currentSession, isUnlocked, onSessionChange, session, state } from "../state.js";
import { applyBalanceFromState, forgetBalance, renderBalanceFigures } from "./balances.js";
import { renderConnectionRow, renderSyncIndicator } from "./connection.js";
import { showRecordsNotice } from "./records-notice.js";

const CHECKING_FLASH_MS = 1600;
/** A server that stops at an old block sends nothing that would repaint the pill. */
const REPAINT_PILL_MS = 10 * 60_000;

const recordListeners = createListeners<[record: BitcoinState]>("btc-state");

/** Called with each state of the open wallet, after the page has shown it. */
export const onBtcState = recordListeners.add;

/** What shows that the history has changed: the top block, for confirmations, payments on their way, the balance. */
let historyBasis = "";

const repaintHistoryAndAddress = coalesced(async () => {
  if (!isUnlocked() || !state.lastBtcState || !isOfCurrentWallet(state.lastBtcState)) return;
  // What couldn't be loaded stays as it was.
  await Promise.allSettled([refreshHistory(), loadAddress()]);
});

/** Subscribes to the engine's states. */
export function initWalletDisplay(): void {
  bitcoin.onState(receiveState);
  setInterval(() => {
    if (state.lastBtcState) renderSyncIndicator(state.lastBtcState);
  }, REPAINT_PILL_MS);
  onSessionChange(forgetWallet);
  onPriceChange(renderBalanceFigures);
  initHistory();
  initPaymentButtons();
  const hasReceived = () => state.lastBtcState?.hasReceived ?? null;
  // A slow server may still be answering for other addresses when the balance shows.
  const showsIncome = () =>
    hasReceived() === true || Number(state.lastBtcState?.balance?.totalSat) > 0;
  onBtcState(initEmptyRestore({ chain: "bitcoin", session, showsIncome, hasReceived }));
  $("btnRefresh").addEventListener("click", () => void refresh());
  forgetWallet();
}

/** Reloads everything, including when the page returns to a wallet that has stayed open. Never throws. */
export async function renderWallet(): Promise<void> {
  const isCurrent = currentSession();
  renderBalanceFigures();
  void loadBtcPrice();
  const record = await bitcoin.state().catch(() => null);
  if (!isCurrent()) return;
  if (record && isOfCurrentWallet(record)) applyBtcState(record);
  await repaintHistoryAndAddress();
}

function receiveState(record: BitcoinState): void {
  // A record that names no wallet means that none is open any more.
  if (record.walletFile && !isOfCurrentWallet(record)) return;
  if (!isUnlocked()) return;
  keepBtcPriceRecent();
  if (applyBtcState(record)) void repaintHistoryAndAddress();
}

/** Returns whether the history or the next address may have changed. */
function applyBtcState(record: BitcoinState): boolean {
  const wasScanning = isScanInProgress();
  const basisBefore = historyBasis;
  state.lastBtcState = record;
  historyBasis = JSON.stringify([record.tipHeight, record.pendingSends, record.balance]);
  renderSyncIndicator(record);
  renderConnectionRow(record);
  showRecordsNotice(record.recordsNotice);
  if (!applyBalanceFromState(record)) renderBalanceFigures();
  redrawHistory();
  recordListeners.tell(record);
  return (wasScanning && !isScanInProgress()) || historyBasis !== basisBefore;
}

function isScanInProgress(): boolean {
  const record = state.lastBtcState;
  return record !== null && (record.scanning || record.status === "scanning");
}

/** Nothing from one session may show in the next. */
function forgetWallet(): void {
  state.lastBtcState = null;
  forgetRowActions();
  forgetHistory();
  forgetAddress();
  showRecordsNotice(null);
  renderConnectionRow(null);
  forgetBalance();
  if (!isUnlocked()) setConnectionPhase("locked");
}

/** The engine follows the network by itself, so during a scan there is nothing to do but wait. */
async function refresh(): Promise<void> {
  const buttonId = "btnRefresh";
  if (isScanInProgress()) {
    return flashButtonText($(buttonId), "Checking…", { duration: CHECKING_FLASH_MS });
  }
  await runSingleFlight("refresh", renderWallet, { buttonId, pendingLabel: "Refreshing…" });
}
