// The payment that the Send form describes, and the engine's plan for it. The confirmation shows that plan.
import type { SendPlanPreview, SendResult } from "../../../contract/records/bitcoin.js";
import type { SendAsset } from "../../lib/send/amount-controls.js";
import { getFeeChoice, readCustomRate, type FeeChoice } from "../../lib/send/fee-cards.js";
import { FormProblem } from "../../lib/send/form-problem.js";
import { readRecipient } from "../../lib/send/recipient.js";
import { toPayable, type TypedAmount } from "../../lib/send/typed-amount.js";
import { $ } from "../../lib/ui/dom.js";
import { BTC_DECIMALS } from "../amounts.js";
import { getBtcPriceUsd, getRecentBtcPriceUsd, isBtcPriceDoubted, loadBtcPrice } from "../price.js";
import { state } from "../state.js";
import { feeAcknowledgement } from "./unusual-fee.js";

/** The form's content, not checked yet. */
interface TypedPayment {
  toAddress: string;
  amount: TypedAmount;
  isSweep: boolean;
  tier: FeeChoice;
  /** In satoshis per virtual byte. */
  customRate: number | null;
  note: string;
}

export interface PlannedPayment extends SendPlanPreview {
  /** A private note for the user. */
  note: string;
}

const readText = (id: string) => $<HTMLInputElement>(id).value.trim();

export const getSendAsset = (): Omit<SendAsset, "balanceText"> => ({
  name: "Bitcoin",
  ticker: "BTC",
  decimalPoint: BTC_DECIMALS,
  priceUsd: getBtcPriceUsd(),
  recentPriceUsd: getRecentBtcPriceUsd(),
  isPriceDoubted: isBtcPriceDoubted(),
  paysFee: true,
});

/** Throws a `FormProblem`, or the engine's reason for refusing the payment. */
export async function planPayment(): Promise<PlannedPayment> {
  const { toAddress, amount, isSweep, tier, customRate, note } = readTypedPayment();
  if (!toAddress) throw new FormProblem("Enter a Bitcoin destination address.", "sendAddress");
  const check = await bitcoin
    .validateAddress(toAddress)
    .catch(() => ({ ok: false as const, reason: "Could not validate the address." }));
  if (!check.ok) throw new FormProblem(check.reason || "Invalid Bitcoin address", "sendAddress");
  if (amount.usdMode) await loadBtcPrice();
  const target = isSweep
    ? { sweep: true }
    : { amountSat: String(toPayable(amount, getSendAsset())) };
  if (tier !== "custom") {
    return { ...(await bitcoin.prepareSend({ toAddress, ...target, tier })), note };
  }
  if (customRate === null) {
    throw new FormProblem("Enter a custom fee rate in sat/vB (e.g. 12).", "feeCustomRate");
  }
  const request = { toAddress, ...target, feeRateSatPerVb: customRate };
  return { ...(await bitcoin.prepareSend(request)), note };
}

/** The user must have seen the plan's fee, and accepted it if it is unusual. If this throws, nothing was sent. */
export function sendPlan(plan: SendPlanPreview): Promise<SendResult> {
  return bitcoin.send({ planId: plan.planId, ...feeAcknowledgement(plan) });
}

function readTypedPayment(): TypedPayment {
  return {
    toAddress: readRecipient(),
    amount: { text: readText("sendAmount"), usdMode: state.sendAmountMode === "USD" },
    isSweep: state.sendSweep,
    tier: getFeeChoice(),
    customRate: readCustomRate(),
    note: readText("sendNote"),
  };
}
