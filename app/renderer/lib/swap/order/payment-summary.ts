// What the user confirms before a deposit is paid: the engine's plan, checked against the order.
import { atomicToDisplayString } from "../../amounts/currency.js";
import { withTicker } from "../amounts.js";
import type { DepositInstructions } from "./deposit.js";
import { isSameAddress } from "./same-account.js";

/** The payment as the engine will send it. Amounts are in the smallest unit of their asset. */
export interface DepositPlan {
  to: string;
  amountAtomic: bigint;
  /** "" for the network's own coin. */
  tokenAddress: string;
  feeAtomic: bigint;
  feeDecimals: number;
  feeTicker: string;
}

export interface DepositPaymentSummary {
  amount: string;
  fee: string;
  total: string;
}

const OTHER_PAYMENT_TEXT =
  "The wallet prepared a different payment than this order asks for, so nothing was sent.";

/** Throws an error worded for the user if the plan doesn't match the order. */
export function depositPaymentSummary(
  instructions: DepositInstructions,
  plan: DepositPlan,
): DepositPaymentSummary {
  const { asset, amountAtomic, address } = instructions;
  const isSamePayment =
    asset !== null &&
    amountAtomic !== null &&
    isSameAddress(plan.to, address) &&
    plan.amountAtomic === amountAtomic &&
    isSameAddress(plan.tokenAddress, asset.tokenAddress ?? "");
  if (!isSamePayment) throw new Error(OTHER_PAYMENT_TEXT);

  const { feeAtomic, feeDecimals, feeTicker } = plan;
  const amount = withTicker(instructions.amount, asset.ticker);
  const fee = `${atomicToDisplayString(feeAtomic, feeDecimals)} ${feeTicker}`;
  const isOneAsset = feeTicker === asset.ticker && feeDecimals === asset.decimals;
  const total = isOneAsset
    ? withTicker(atomicToDisplayString(amountAtomic + feeAtomic, feeDecimals), feeTicker)
    : `${amount} + ${fee}`;
  return { amount, fee, total };
}
