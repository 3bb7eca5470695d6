// The Send view: what the form's controls do, and what the typed amount comes to.
import { createAmountControls } from "../../lib/send/amount-controls.js";
import { clearStaleResult } from "../../lib/send/kept-result.js";
import { clearSendLog } from "../../lib/send/planned-send.js";
import { initRecipientFields } from "../../lib/send/recipient-fields.js";
import { readRequestedPayment } from "../../lib/send/requested-payment.js";
import { confirmWithPassword } from "../../lib/session/password-confirm.js";
import { $, setText, submitOnEnter } from "../../lib/ui/dom.js";
import { onBalanceChange } from "../accounts/accounts.js";
import { formatXmr } from "../amounts.js";
import { onHistoryChange } from "../history/load-history.js";
import { loadXmrPrice, onPriceChange } from "../price.js";
import { currentWallet, getBalance, state } from "../state.js";
import { switchView } from "../views.js";
import { initContacts } from "./contacts.js";
import { createSendPage, UNLISTED } from "./page.js";
import { getMaxSendableAtomic, getSendAsset } from "./payment.js";

/** For the amount of coins that typed dollars come to. */
const EQUIVALENT_DECIMALS = 6;

const getInput = (id: string) => $<HTMLInputElement>(id);

export function initSend(): void {
  const { promptSaveRecipient } = initContacts();
  const amount = createAmountControls({
    state,
    ownUnit: "XMR",
    getAsset: getSendAsset,
    loadPrice: loadXmrPrice,
    equivalentDecimals: EQUIVALENT_DECIMALS,
  });

  /** The address stays. */
  function resetForm(): void {
    getInput("sendNote").value = "";
    clearSendLog();
    amount.clear();
  }

  function repaintForm(): void {
    updateSendDialogBalances();
    amount.paint();
  }

  const page = createSendPage({
    resetForm,
    repaintForm,
    offerContact: (address) => void promptSaveRecipient(address),
  });
  const authorize = () => confirmWithPassword(currentWallet);

  $("btnOpenSend").addEventListener("click", () => {
    switchView("send");
    resetForm();
    repaintForm();
    void loadXmrPrice();
  });
  initRecipientFields(
    () => ({ network: "XMR" }),
    (request) => readRequestedPayment(request, { asset: getSendAsset(), write: amount.write }),
  );
  $("sendView").addEventListener("input", page.edited);
  for (const id of ["btnSendAmountMode", "btnSendMax"]) {
    $(id).addEventListener("click", page.edited);
  }
  onPriceChange(repaintForm);
  onBalanceChange(updateSendDialogBalances);
  onHistoryChange(() => {
    const isListed = (txId: string) => state.history.some(({ txid }) => txid === txId);
    clearStaleResult((txId) => (isListed(txId) ? "listed" : UNLISTED));
  });

  submitOnEnter($("sendView"));
  $("btnSend").addEventListener("click", () => {
    const payment = page.read();
    if (payment) page.offer(payment);
  });
  $("btnConfirmCancel").addEventListener("click", page.cancel);
  $("btnConfirmSend").addEventListener("click", () => void page.confirm(authorize));
}

function updateSendDialogBalances(): void {
  const balance = getBalance();
  const maxSendable = getMaxSendableAtomic();
  const pending = balance ? balance.balanceAtomic - balance.unlockedAtomic : 0n;
  setText($("sendBalanceMax"), maxSendable === null ? "—" : `${formatXmr(maxSendable)} XMR`);
  $("sendBalancePendingRow").hidden = pending <= 0n;
  setText($("sendBalancePending"), `${formatXmr(pending)} XMR`);
  $("btnSendMax").toggleAttribute("disabled", maxSendable === null);
}
