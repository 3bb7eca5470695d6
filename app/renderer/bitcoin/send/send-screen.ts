// The Send view: what the form's controls do, and what the form comes to.
import { createAmountControls } from "../../lib/send/amount-controls.js";
import { createFeeRetry, initFeeCards, showFeeChoice } from "../../lib/send/fee-cards.js";
import { clearSendLog } from "../../lib/send/planned-send.js";
import { initRecipientFields } from "../../lib/send/recipient-fields.js";
import { readRequestedPayment } from "../../lib/send/requested-payment.js";
import { clearStaleSendNote } from "../../lib/send/send-note.js";
import { $, setText } from "../../lib/ui/dom.js";
import { isBalanceKnown, onBalanceChange } from "../account/balances.js";
import { onBtcState } from "../account/render-wallet.js";
import { BTC_DECIMALS, formatBtc } from "../amounts.js";
import { loadBtcPrice, onPriceChange } from "../price.js";
import { state } from "../state.js";
import { switchView } from "../views.js";
import { initContacts } from "./contacts.js";
import { paintFeeWorth, refreshFeeTiers } from "./fees.js";
import { createSendPage } from "./page.js";
import { getSendAsset } from "./payment.js";

const getInput = (id: string) => $<HTMLInputElement>(id);

export function initSend(): void {
  const { promptSaveRecipient } = initContacts();
  const amount = createAmountControls({
    state,
    ownUnit: "BTC",
    getAsset: getSendAsset,
    loadPrice: loadBtcPrice,
    equivalentDecimals: BTC_DECIMALS,
  });

  /** The address and the choice of a fee stay. */
  function resetForm(): void {
    getInput("sendNote").value = "";
    clearSendLog();
    amount.clear();
  }

  function repaint(): void {
    showFeeChoice(state.feeTier);
    paintFeeWorth();
    updateSendDialogBalances();
    amount.paint();
  }

  $("btnOpenSend").addEventListener("click", () => {
    switchView("send");
    resetForm();
    repaint();
    void loadBtcPrice();
    void refreshFeeTiers();
  });
  initRecipientFields(
    () => ({ network: "BTC" }),
    (request) => readRequestedPayment(request, { asset: getSendAsset(), write: amount.write }),
  );
  initFeeCards((tier) => {
    state.feeTier = tier;
    paintFeeWorth();
  });
  onPriceChange(repaint);
  onBalanceChange(updateSendDialogBalances);
  onBtcState(({ pendingSends }) => {
    clearStaleSendNote((txId) => pendingSends.find(({ txid }) => txid === txId)?.status);
  });
  const retryFees = createFeeRetry(() => state.feeTiers !== null, refreshFeeTiers);
  onBtcState(({ server }) => retryFees(server !== null));
  createSendPage({
    resetForm,
    repaint,
    offerContact: (address) => void promptSaveRecipient(address),
  });
}

function updateSendDialogBalances(): void {
  const isKnown = isBalanceKnown();
  const { confirmedSat, pendingSat } = state;
  setText($("sendBalanceMax"), isKnown ? `${formatBtc(confirmedSat)} BTC` : "—");
  $("sendBalancePendingRow").hidden = !isKnown || pendingSat <= 0n;
  setText($("sendBalancePending"), `${formatBtc(pendingSat)} BTC`);
  $("btnSendMax").toggleAttribute("disabled", !isKnown);
}
