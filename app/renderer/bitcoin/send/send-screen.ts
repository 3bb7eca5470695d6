// The Send view: what the form's controls do, and what the typed amount comes to.
import { createAmountControls } from "../../lib/send/amount-controls.js";
import { createFeeRetry, initFeeCards, resetFeeChoice } from "../../lib/send/fee-cards.js";
import { clearStaleResult } from "../../lib/send/kept-result.js";
import { initRecipientFields } from "../../lib/send/recipient-fields.js";
import { readRequestedPayment } from "../../lib/send/requested-payment.js";
import { $, setText } from "../../lib/ui/dom.js";
import { isBalanceKnown, onBalanceChange } from "../account/balances.js";
import { onBtcState } from "../account/render-wallet.js";
import { BTC_DECIMALS, formatBtc } from "../amounts.js";
import { loadBtcPrice, onPriceChange } from "../price.js";
import { onSessionChange, state } from "../state.js";
import { switchView } from "../views.js";
import { getChosenRate, onFeeTiers, paintFeeWorth, refreshFeeTiers } from "./fees.js";
import { createSendPage } from "./page.js";
import { getSendAsset } from "./payment.js";
import { createSweepEstimate } from "./sweep.js";

export function initSend(): void {
  const sweep = createSweepEstimate(getChosenRate);
  /** The amount that "Max" sends at the chosen fee rate. */
  const getMaxSat = () => sweep.get()?.totalSat ?? state.sendableSat;
  const amount = createAmountControls({
    state,
    ownUnit: "BTC",
    getAsset: () => ({
      ...getSendAsset(),
      balanceText: isBalanceKnown() ? formatBtc(getMaxSat()) : "",
    }),
    loadPrice: loadBtcPrice,
    equivalentDecimals: BTC_DECIMALS,
  });

  /** The address and the chosen fee stay. */
  function resetForm(): void {
    $<HTMLInputElement>("sendNote").value = "";
    amount.clear();
    repaint();
  }

  /** "Max" can spend many coins, and then costs many times as much as a typical payment. */
  const paintFees = () => paintFeeWorth(state.sendSweep ? (sweep.get()?.vsize ?? 0) : undefined);

  function repaint(): void {
    paintFees();
    updateSendDialogBalances();
    setText($("sendSweepHint"), describeSweep(state.sendableSat - getMaxSat()));
    amount.paint();
  }

  // Registered before the form's own listeners, which repaint it.
  onSessionChange(resetFeeChoice);
  createSendPage(resetForm);
  $("btnOpenSend").addEventListener("click", () => {
    switchView("send");
    repaint();
    void loadBtcPrice();
    void refreshFeeTiers();
  });
  initRecipientFields(
    () => ({ network: "BTC" }),
    (request) => readRequestedPayment(request, { asset: getSendAsset(), write: amount.write }),
  );
  for (const type of ["input", "click"]) $("sendView").addEventListener(type, paintFees);
  initFeeCards(() => {
    paintFees();
    void sweep.refresh();
  });
  for (const subscribe of [onPriceChange, onBalanceChange, sweep.onChange]) subscribe(repaint);
  for (const subscribe of [onBalanceChange, onFeeTiers]) subscribe(() => void sweep.refresh());
  onBtcState(({ pendingSends }) => {
    clearStaleResult((txId) => pendingSends.find(({ txid }) => txid === txId)?.status);
  });
  const retryFees = createFeeRetry(() => state.feeTiers !== null, refreshFeeTiers);
  onBtcState(({ server }) => retryFees(server !== null));
}

function describeSweep(leftSat: bigint): string {
  const text = "Sending everything — the network fee comes out of this amount.";
  const pendingSat = getPendingSat();
  const rest = [
    pendingSat > 0n &&
      `${formatBtc(pendingSat)} BTC stays in the wallet because it is still pending.`,
    leftSat > 0n &&
      `${formatBtc(leftSat)} BTC stays in the wallet, in coins that don't fit into one payment or cost more to send than they are worth.`,
  ];
  return [text, ...rest.filter(Boolean)].join(" ");
}

/** What "Max" can't send yet. */
const getPendingSat = () => state.totalSat - state.sendableSat;

function updateSendDialogBalances(): void {
  const isKnown = isBalanceKnown();
  const pendingSat = getPendingSat();
  setText($("sendBalanceMax"), isKnown ? `${formatBtc(state.sendableSat)} BTC` : "—");
  $("sendBalancePendingRow").hidden = !isKnown || pendingSat <= 0n;
  setText($("sendBalancePending"), `${formatBtc(pendingSat)} BTC`);
  $("btnSendMax").toggleAttribute("disabled", !isKnown);
}
