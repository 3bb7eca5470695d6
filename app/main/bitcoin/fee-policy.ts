// What a payment may cost. Fee rates come from strangers or from a typing mistake, and a fee that was paid
// is gone. Above one limit nothing is signed; above lower ones the user must confirm the fee.
import type { FeeWarning } from "../../contract/records/bitcoin.js";
import type { TxPlan } from "./model.js";

export const MAX_FEE_RATE_SAT_PER_VB = 2000;
const CONFIRM_FEE_RATE_SAT_PER_VB = 300;
const CONFIRM_FEE_PERCENT_OF_AMOUNT = 10;
const CONFIRM_FEE_SAT = 100_000n;

class FeePolicyError extends Error {
  override readonly name = "FeePolicyError";
  readonly code = "fee-rate-too-high";
}

export function isFeeRateTooHigh(rateSatPerVb: number): boolean {
  return rateSatPerVb > MAX_FEE_RATE_SAT_PER_VB;
}

/** A plan can cost more than the requested rate, since change that is too small to send goes to the fee. */
export function assertPlanFeeAllowed(plan: Pick<TxPlan, "feeSat" | "vsize">): void {
  if (!isAbove(plan, MAX_FEE_RATE_SAT_PER_VB)) return;
  throw new FeePolicyError(
    `This transaction would pay ${displayRate(plan, MAX_FEE_RATE_SAT_PER_VB)} sat/vB in network fees, ` +
      `above the wallet's limit of ${MAX_FEE_RATE_SAT_PER_VB} sat/vB`,
  );
}

/** Every reason to ask the user about the fee. */
export function feeWarnings(plan: Pick<TxPlan, "feeSat" | "amountSat" | "vsize">): FeeWarning[] {
  const { feeSat, amountSat } = plan;
  const warnings: FeeWarning[] = [];
  if (isAbove(plan, CONFIRM_FEE_RATE_SAT_PER_VB)) {
    warnings.push({
      code: "fee-rate-high",
      feeRateSatPerVb: displayRate(plan, CONFIRM_FEE_RATE_SAT_PER_VB),
      limitSatPerVb: CONFIRM_FEE_RATE_SAT_PER_VB,
    });
  }
  if (feeSat * 100n > amountSat * BigInt(CONFIRM_FEE_PERCENT_OF_AMOUNT)) {
    // Rounded up, so that a share above the limit never looks like the limit.
    const tenths = amountSat ? (feeSat * 1000n + amountSat - 1n) / amountSat : 0n;
    warnings.push({
      code: "fee-share-high",
      feeSat: String(feeSat),
      amountSat: String(amountSat),
      feePercent: Number(tenths) / 10,
      limitPercent: CONFIRM_FEE_PERCENT_OF_AMOUNT,
    });
  }
  if (feeSat > CONFIRM_FEE_SAT) {
    const limitSat = String(CONFIRM_FEE_SAT);
    warnings.push({ code: "fee-amount-high", feeSat: String(feeSat), limitSat });
  }
  return warnings;
}

function isAbove({ feeSat, vsize }: Pick<TxPlan, "feeSat" | "vsize">, limit: number): boolean {
  return feeSat > BigInt(limit) * BigInt(vsize);
}

/** Has one decimal, and never looks like the limit that it exceeds. */
function displayRate({ feeSat, vsize }: Pick<TxPlan, "feeSat" | "vsize">, limit: number): number {
  const rounded = Math.round((Number(feeSat) / vsize) * 10) / 10;
  return Math.max(rounded, limit + 0.1);
}
