// The Send view: what the form's controls do, and what the form comes to.
import { attachQrScan } from "../../lib/scanner/qr-scan.js";
import { initFeeCards, showFeeChoice } from "../../lib/send/fee-cards.js";
import { groupThousands } from "../../lib/send/send-amount.js";
import { SESSION_ENDED_TEXT } from "../../lib/send/send-flow.js";
import { $, setText, submitOnEnter } from "../../lib/ui/dom.js";
import { isBalanceKnown, onBalanceChange } from "../account/balances.js";
import { onBtcState } from "../account/render-wallet.js";
import { BTC_DECIMALS, describeUsd, formatBtc } from "../amounts.js";
import { getBtcPriceUsd, getRecentBtcPriceUsd, loadBtcPrice, onPriceChange } from "../price.js";
import { state } from "../state.js";
import { switchView } from "../views.js";
import { initContacts } from "./contacts.js";
import { paintFeeWorth, refreshFeeTiers } from "./fees.js";
import { createSendPage } from "./page.js";
import { readTypedAmount, toSatoshis } from "./payment.js";
import { clearStaleSendNote, isSendNoteShown } from "./send-note.js";

const getInput = (id: string) => $<HTMLInputElement>(id);

export function initSend(): void {
  const { promptSaveRecipient } = initContacts();
  const page = createSendPage({
    resetForm,
    repaintForm,
    offerContact: (address) => void promptSaveRecipient(address),
  });
  const on = (id: string, type: string, listener: () => void) =>
    $(id).addEventListener(type, listener);

  on("btnOpenSend", "click", openSend);
  for (const id of ["sendAddress", "contactAddressInput"]) {
    attachQrScan(getInput(id), () => ({ network: "BTC", kind: "send" }));
  }
  // What became of the last payment stays in sight while the next one is typed.
  const edited = () => {
    if (!isSendNoteShown()) page.edited();
  };
  on("sendView", "input", edited);
  on("sendAmount", "input", () => {
    state.sendSweep = false;
    paintAmount();
    if (state.sendAmountMode === "USD") void loadBtcPrice();
  });
  on("btnSendAmountMode", "click", toggleUnit);
  on("btnSendMax", "click", fillMax);
  for (const id of ["btnSendAmountMode", "btnSendMax"]) on(id, "click", edited);
  initFeeCards((tier) => {
    state.feeTier = tier;
    paintFeeWorth();
  });
  onPriceChange(repaintForm);
  onBalanceChange(updateSendDialogBalances);
  onBtcState(({ pendingSends }) => clearStaleSendNote(pendingSends));
  let hadServer = false;
  onBtcState(({ server }) => {
    const hasServer = server !== null;
    // Who has come here before the connection still sees no rates.
    if (hasServer && !hadServer && !state.feeTiers) void refreshFeeTiers();
    hadServer = hasServer;
  });

  submitOnEnter($("sendView"));
  on("btnSend", "click", () => void page.preview());
  on("btnConfirmCancel", "click", page.cancel);
  on("btnConfirmSend", "click", () => void page.confirm());
}

function openSend(): void {
  switchView("send");
  resetForm();
  repaintForm();
  void loadBtcPrice();
  void refreshFeeTiers();
}

/** The address and the choice of a fee stay. */
function resetForm(): void {
  getInput("sendAmount").value = "";
  getInput("sendNote").value = "";
  state.sendAmountMode = "BTC";
  state.sendSweep = false;
  const isToBeRead = isSendNoteShown() || $("sendLog").textContent === SESSION_ENDED_TEXT;
  if (!isToBeRead) setText($("sendLog"), "");
  paintAmount();
}

function repaintForm(): void {
  showFeeChoice(state.feeTier);
  paintFeeWorth();
  updateSendDialogBalances();
  paintAmount();
}

function updateSendDialogBalances(): void {
  const isKnown = isBalanceKnown();
  const { confirmedSat, pendingSat } = state;
  setText($("sendBalanceMax"), isKnown ? `${formatBtc(confirmedSat)} BTC` : "—");
  $("sendBalancePendingRow").hidden = !isKnown || pendingSat <= 0n;
  setText($("sendBalancePending"), `${formatBtc(pendingSat)} BTC`);
  $("btnSendMax").toggleAttribute("disabled", !isKnown);
}

/** The unit, what the typed amount is worth, and what the recipient gets. */
function paintAmount(): void {
  const unit = state.sendAmountMode;
  setText($("sendAmountTicker"), unit);
  setText($("btnSendAmountMode"), unit);
  // The way back from dollars stays open when their price has become too old.
  $("btnSendAmountMode").toggleAttribute("disabled", unit === "BTC" && !getRecentBtcPriceUsd());
  $("sendSweepHint").hidden = !state.sendSweep;

  const reading = toSatoshis(readTypedAmount());
  const worth = reading.ok ? describeUsd(reading.atomic, getBtcPriceUsd()) : "";
  const coins = reading.ok ? formatBtc(reading.atomic) : "0";
  const isConverted = unit === "USD" && reading.ok;
  setText($("sendAmountEq"), isConverted ? `≈ ${withAllDecimals(reading.atomic)} BTC` : worth);
  setText($("summaryAmount"), groupThousands(coins));
  setText($("summaryUsdEq"), worth);
}

/** The typed number stays, and is another amount now. */
function toggleUnit(): void {
  state.sendAmountMode = state.sendAmountMode === "USD" ? "BTC" : "USD";
  state.sendSweep = false;
  paintAmount();
  void loadBtcPrice();
}

/** The amount is only a hint: the engine finds out what all coins come to without the fee. */
function fillMax(): void {
  state.sendAmountMode = "BTC";
  state.sendSweep = true;
  getInput("sendAmount").value = formatBtc(state.confirmedSat);
  paintAmount();
}

function withAllDecimals(satoshis: bigint): string {
  const digits = String(satoshis).padStart(BTC_DECIMALS + 1, "0");
  return `${digits.slice(0, -BTC_DECIMALS)}.${digits.slice(-BTC_DECIMALS)}`;
}
