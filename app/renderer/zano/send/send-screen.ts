// The Send view: what the form's controls do, and what the typed amount comes to.
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { atomicToDisplayString } from "../../lib/amounts/currency.js";
import { describeDoubt } from "../../lib/amounts/known-price.js";
import type { ParsedPaymentRequest, PaymentReading } from "../../lib/payment-request/index.js";
import { initRecipientFields } from "../../lib/send/recipient-fields.js";
import { readRequestedPayment } from "../../lib/send/requested-payment.js";
import { groupThousands, readSendAmount, type AmountReading } from "../../lib/send/send-amount.js";
import { createUnitSwitch } from "../../lib/send/unit-switch.js";
import { $, setText, showLine } from "../../lib/ui/dom.js";
import { loadContacts } from "../contacts/contact-list.js";
import { onNotesStatusChanged } from "../notes/status.js";
import { onSessionChange, state } from "../state.js";
import { showWaysToZano } from "../swap/index.js";
import { switchView } from "../views.js";
import { describeWorth, onPriceChange } from "../wallet/asset-price.js";
import { populateAssetSelector } from "../wallet/asset-selector.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { updateSendDialogBalances } from "../wallet/balances/send-panel.js";
import { getSureAtomic, warnOfManyCoins } from "../wallet/many-coins.js";
import { getMaxSendableAtomic } from "../wallet/max-sendable.js";
import { describeLastZano } from "../wallet/missing-zano.js";
import { resolveAliasDebounced } from "./alias.js";
import { describePending } from "./funds.js";
import { followRecipient, paintSendNoteHint, readRequestedNote, resetNote } from "./note.js";
import { createSendPage } from "./page.js";
import { sendAmountField } from "./plan.js";
import { findRequestedAsset } from "./requested-asset.js";

/** The decimals of the coins that typed dollars come to. */
const EQUIVALENT_DECIMALS = 6;

const getInput = (id: string) => $<HTMLInputElement>(id);

const readField = () => ({ ...sendAmountField(), text: getInput("sendAmount").value });

const convertAmount = createUnitSwitch((typed) => ({ ...sendAmountField(), ...typed }));

export function initSend(): void {
  // Registered before the form's own listeners, which repaint it.
  onSessionChange(() => {
    state.selectedAssetId = QUSD_ASSET_ID;
    state.sendAmountMode = "ASSET";
  });
  const { edited, refuse } = createSendPage(resetForm);
  const on = (id: string, type: string, listener: () => void) =>
    $(id).addEventListener(type, listener);

  on("btnOpenSend", "click", openSend);
  on("sendAddress", "input", () => resolveAliasDebounced(getInput("sendAddress").value));
  on("sendAddress", "input", followRecipient);
  initRecipientFields(() => ({ network: "ZANO" }), readPayment);
  on("sendNoteToRecipient", "change", paintSendNoteHint);
  onNotesStatusChanged(paintSendNoteHint);
  on("sendAssetSelect", "change", () => {
    edited();
    state.selectedAssetId = $("sendAssetSelect").dataset.value!;
    paintAsset();
  });
  on("btnSendAmountMode", "click", toggleMode);
  on("btnSendMax", "click", () => {
    const pending = getMaxSendableAtomic() === 0n && describePending(state.selectedAssetId);
    if (pending) refuse(pending);
    else writeMax();
  });
  on("btnSendGetZano", "click", showWaysToZano);
  on("sendAmount", "input", paintAmount);
  onPriceChange(() => {
    paintUnit();
    paintAmount();
  });
  addEventListener("zuderud-eviduv:balances-updated", repaintSendForm);
}

function readPayment(request: ParsedPaymentRequest): PaymentReading {
  const payment = readRequestedPayment(request, {
    asset: findRequestedAsset(request),
    choose: ({ assetId }) => chooseAsset(assetId),
    write: writeCoins,
  });
  if (payment.error !== undefined) return payment;
  const note = readRequestedNote(request);
  if (note.error !== undefined) return note;
  const fill = () => {
    payment.fill();
    note.fill();
  };
  return { fill };
}

function repaintSendForm(): void {
  populateAssetSelector($("sendAssetSelect"));
  paintAsset();
}

function paintAsset(): void {
  updateSendDialogBalances();
  paintUnit();
  paintAmount();
}

/** Only ZANO amounts can be typed in dollars. */
function paintUnit(): void {
  const isZano = state.selectedAssetId === ZANO_ASSET_ID;
  if (!isZano) state.sendAmountMode = "ASSET";
  const { usdMode, ticker, priceUsd } = sendAmountField();
  const unit = usdMode ? "USD" : ticker;
  setText($("sendAmountTicker"), unit);
  setText($("btnSendAmountMode"), unit);
  // The user can always switch back from dollars.
  const isFixed = !isZano || (!priceUsd && !usdMode);
  $("btnSendAmountMode").toggleAttribute("disabled", isFixed);
}

/** Shows what the typed amount is worth, and what the recipient gets. */
function paintAmount(): void {
  const field = readField();
  const { ticker, decimalPoint, usdMode, isPriceDoubted } = field;
  const reading = readSendAmount(field);
  const worth = reading.ok ? describeWorth(reading.atomic, decimalPoint, ticker) : "";
  const coins =
    reading.ok && usdMode
      ? `≈ ${atomicToDisplayString(reading.atomic, decimalPoint, EQUIVALENT_DECIMALS)} ${ticker}`
      : "";
  setText($("sendAmountEq"), isPriceDoubted ? describeDoubt(ticker) : coins || worth);
  showLine("sendLastZano", reading.ok ? describeLastZano(field.assetId, reading.atomic) : "");
  showLine("sendManyCoins", reading.ok ? warnOfManyCoins(field.assetId, reading.atomic) : "");
  setText($("summaryAmount"), describeAmount(reading, decimalPoint));
  setText($("summaryTicker"), ticker);
  setText($("summaryUsdEq"), worth);
}

function describeAmount(reading: AmountReading, decimalPoint?: number): string {
  if (decimalPoint === undefined) return "—";
  if (reading.ok) return groupThousands(atomicToDisplayString(reading.atomic, decimalPoint));
  return reading.reason === "price" ? "—" : "0";
}

function openSend(): void {
  switchView("send");
  resolveAliasDebounced(getInput("sendAddress").value);
  repaintSendForm();
  getInput("sendAddress").focus();
  refreshBalance().catch(() => {});
  void loadContacts();
}

/** The address, the asset and the unit stay. */
function resetForm(): void {
  getInput("sendAmount").value = "";
  resetNote();
  repaintSendForm();
}

function toggleMode(): void {
  const { text, usdMode, priceUsd } = readField();
  // The price may have become too old since the button was painted.
  if (!usdMode && !priceUsd) return paintUnit();
  const converted = convertAmount({ text, usdMode });
  state.sendAmountMode = usdMode ? "ASSET" : "USD";
  paintUnit();
  writeAmount(converted);
}

function writeAmount(text: string): void {
  getInput("sendAmount").value = text;
  paintAmount();
}

function writeCoins(text: string): void {
  state.sendAmountMode = "ASSET";
  paintUnit();
  writeAmount(text);
}

function writeMax(): void {
  const { assetId, decimalPoint } = sendAmountField();
  const maxAtomic = getSureAtomic(assetId) ?? getMaxSendableAtomic();
  writeCoins(maxAtomic === null ? "" : atomicToDisplayString(maxAtomic, decimalPoint));
}

/** Clears the amount, which was typed for the other asset. */
function chooseAsset(assetId: string): void {
  if (assetId === state.selectedAssetId) return;
  state.selectedAssetId = assetId;
  writeCoins("");
  repaintSendForm();
}
