// The payment that the Send form describes, and the plan that the engine makes of it. What the confirmation
// shows is that plan.
import type { SendPlanPreview } from "../../../bridge/records/bitcoin.js";
import { AMOUNT_FORMAT_TEXT } from "../../lib/amounts/currency.js";
import { readCustomRate } from "../../lib/send/fee-cards.js";
import { readSendAmount, type AmountReading } from "../../lib/send/send-amount.js";
import { $ } from "../../lib/ui/dom.js";
import { BTC_DECIMALS } from "../amounts.js";
import { getRecentBtcPriceUsd, loadBtcPrice } from "../price.js";
import { state } from "../state.js";

interface TypedAmount {
  text: string;
  /** The text is in dollars. */
  usdMode: boolean;
}

/** As it stands in the form. Nothing is checked yet. */
export interface TypedPayment {
  toAddress: string;
  amount: TypedAmount;
  isSweep: boolean;
  tier: typeof state.feeTier;
  /** In satoshis per virtual byte. */
  customRate: number | null;
  note: string;
}

export interface PlannedPayment extends SendPlanPreview {
  /** For the user only. */
  note: string;
}

/** Something in the form that the user has to change. */
export class FormProblem extends Error {
  constructor(
    message: string,
    readonly fieldId: string,
  ) {
    super(message);
  }
}

const ZERO_TEXT = "Enter an amount greater than zero.";
const OLD_PRICE_TEXT =
  "There is no recent Bitcoin price to convert these dollars with. Enter the amount in BTC.";

const readText = (id: string) => $<HTMLInputElement>(id).value.trim();

export function readTypedPayment(): TypedPayment {
  return {
    toAddress: readText("sendAddress"),
    amount: readTypedAmount(),
    isSweep: state.sendSweep,
    tier: state.feeTier,
    customRate: readCustomRate(),
    note: readText("sendNote"),
  };
}

export function readTypedAmount(): TypedAmount {
  return { text: readText("sendAmount"), usdMode: state.sendAmountMode === "USD" };
}

/** In satoshis. Dollars are converted at a recent price only. */
export function toSatoshis({ text, usdMode }: TypedAmount): AmountReading {
  return readSendAmount({
    text: text.replace(",", "."),
    usdMode,
    decimalPoint: BTC_DECIMALS,
    ticker: "BTC",
    priceUsd: getRecentBtcPriceUsd(),
  });
}

/** Fails with a `FormProblem`, or with why the engine can't make this payment. */
export async function planPayment(payment: TypedPayment): Promise<PlannedPayment> {
  const { toAddress, amount, isSweep, tier, customRate, note } = payment;
  if (!toAddress) throw new FormProblem("Enter a Bitcoin destination address.", "sendAddress");
  const check = await bitcoin
    .validateAddress(toAddress)
    .catch(() => ({ ok: false as const, reason: "Could not validate the address." }));
  if (!check.ok) throw new FormProblem(check.reason || "Invalid Bitcoin address", "sendAddress");
  if (amount.usdMode) await loadBtcPrice();
  const target = isSweep ? { sweep: true } : { amountSat: String(readFinishedAmount(amount)) };
  if (tier !== "custom") {
    return { ...(await bitcoin.prepareSend({ toAddress, ...target, tier })), note };
  }
  if (customRate === null) {
    throw new FormProblem("Enter a custom fee rate in sat/vB (e.g. 12).", "feeCustomRate");
  }
  const request = { toAddress, ...target, feeRateSatPerVb: customRate };
  return { ...(await bitcoin.prepareSend(request)), note };
}

/** An amount that begins or ends with its dot may have lost a digit. */
function readFinishedAmount(amount: TypedAmount): bigint {
  const reading = toSatoshis(amount);
  const isFinished = /^\d(.*\d)?$/.test(amount.text);
  if (reading.ok && isFinished) return reading.atomic;
  throw new FormProblem(describeRefusal(reading), "sendAmount");
}

function describeRefusal(reading: AmountReading): string {
  if (reading.ok) return `${ZERO_TEXT} ${AMOUNT_FORMAT_TEXT}`;
  if (reading.reason === "price") return OLD_PRICE_TEXT;
  const isExplained = reading.reason === "decimals" || reading.reason === "format";
  return isExplained ? `${ZERO_TEXT} ${reading.message}` : ZERO_TEXT;
}
