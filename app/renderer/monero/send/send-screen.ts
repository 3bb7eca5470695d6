// The Send view: what the form's controls do, and what the typed amount comes to.
import { createAmountControls } from "../../lib/send/amount-controls.js";
import { clearStaleResult } from "../../lib/send/kept-result.js";
import { initRecipientFields } from "../../lib/send/recipient-fields.js";
import { readRequestedPayment } from "../../lib/send/requested-payment.js";
import { toAtomic } from "../../lib/send/typed-amount.js";
import { $, setText, showLine } from "../../lib/ui/dom.js";
import { onAccountChange, onBalanceChange } from "../accounts/accounts.js";
import { formatXmr } from "../amounts.js";
import { onHistoryChange } from "../history/load-history.js";
import { loadXmrPrice, onPriceChange } from "../price.js";
import { getBalance, state } from "../state.js";
import { switchView } from "../views.js";
import { onLargestPayment, refreshLargestPayment } from "../wallet/largest-payment.js";
import { createSendPage } from "./page.js";
import { getSendAsset, warnOfManyCoins } from "./payment.js";

/** The decimals of the coins that typed dollars come to. */
const EQUIVALENT_DECIMALS = 6;

export function initSend(): void {
  const amount = createAmountControls({
    state,
    ownUnit: "XMR",
    getAsset: getSendAsset,
    loadPrice: loadXmrPrice,
    equivalentDecimals: EQUIVALENT_DECIMALS,
  });

  /** The address stays. */
  function resetForm(): void {
    $<HTMLInputElement>("sendNote").value = "";
    amount.clear();
    repaintForm();
  }

  function repaintForm(): void {
    updateSendDialogBalances();
    amount.paint();
    paintManyCoins();
  }

  function paintManyCoins(): void {
    const typed = toAtomic(amount.read(), getSendAsset());
    showLine("sendManyCoins", typed.ok ? warnOfManyCoins(typed.atomic) : "");
  }

  createSendPage(resetForm);
  $("btnOpenSend").addEventListener("click", () => {
    switchView("send");
    repaintForm();
    void refreshLargestPayment();
    void loadXmrPrice();
  });
  initRecipientFields(
    () => ({ network: "XMR" }),
    (request) => readRequestedPayment(request, { asset: getSendAsset(), write: amount.write }),
  );
  // The amount's own listeners come first, and may change it.
  $("sendAmount").addEventListener("input", paintManyCoins);
  $("btnSendMax").addEventListener("click", paintManyCoins);
  onPriceChange(repaintForm);
  onBalanceChange(updateSendDialogBalances);
  onLargestPayment(repaintForm);
  // "Max" has written what the other account holds.
  onAccountChange(resetForm);
  onHistoryChange(() => {
    clearStaleResult((txId) => state.transfers.find(({ txid }) => txid === txId)?.bucket);
  });
}

function updateSendDialogBalances(): void {
  const balance = getBalance();
  const isKnown = balance !== null && !state.program.isViewOnly;
  const pending = isKnown ? balance.balanceAtomic - balance.unlockedAtomic : 0n;
  setText($("sendBalanceMax"), isKnown ? `${formatXmr(balance.unlockedAtomic)} XMR` : "—");
  $("sendBalancePendingRow").hidden = pending <= 0n;
  setText($("sendBalancePending"), `${formatXmr(pending)} XMR`);
  $("btnSendMax").toggleAttribute("disabled", !getSendAsset().balanceText);
}
