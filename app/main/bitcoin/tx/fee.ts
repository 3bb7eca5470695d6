// Works out a transaction's fee from its size and rate, and fee rates from a server's estimates.
import type { FeeTier } from "../../../contract/records/bitcoin.js";
import { isFeeRateTooHigh, MAX_FEE_RATE_SAT_PER_VB } from "../fee-policy.js";
import { TxPlanError } from "./error.js";

/** The number of blocks within which each tier should be confirmed. */
export const FEE_TIERS: Readonly<Record<FeeTier, number>> = { fast: 2, normal: 6, slow: 24 };

/** In satoshis per virtual byte, here and below. Nodes relay nothing cheaper. */
const MIN_FEE_RATE = 1;

/** Tells the tiers apart: while few transactions wait, a server estimates the same rate for all. */
export const TIER_FLOOR_RATE: Readonly<Record<FeeTier, number>> = { fast: 3, normal: 2, slow: 1 };

/**
 * The fee in satoshis, rounded up. The rate is taken as the decimal number that the user reads: as a
 * floating-point product, 110 bytes at 1.1 would cost 122 satoshis instead of 121.
 */
export function feeForVsize(vsize: number, feeRateSatPerVb: number): bigint {
  assertFeeRate(feeRateSatPerVb);
  const [whole = "", fraction = ""] = String(feeRateSatPerVb).split(".");
  const scale = 10n ** BigInt(fraction.length);
  const scaledFee = BigInt(vsize) * BigInt(whole + fraction);
  return (scaledFee + scale - 1n) / scale;
}

function assertFeeRate(feeRateSatPerVb: number): void {
  if (!Number.isFinite(feeRateSatPerVb) || feeRateSatPerVb < MIN_FEE_RATE) {
    throw new TxPlanError("bad-fee-rate", `Fee rate must be at least ${MIN_FEE_RATE} sat/vB`);
  }
  if (isFeeRateTooHigh(feeRateSatPerVb)) {
    const rate = Math.round(feeRateSatPerVb * 100) / 100;
    throw new TxPlanError(
      "bad-fee-rate",
      `Fee rate of ${rate} sat/vB is above the wallet's limit of ${MAX_FEE_RATE_SAT_PER_VB} sat/vB`,
    );
  }
}

/** Servers estimate in BTC per 1000 virtual bytes, and return -1 if they can't. */
export function estimateFeeToSatPerVb(estimate: unknown): number {
  const btcPerKvb = Number(estimate);
  if (!Number.isFinite(btcPerKvb) || btcPerKvb <= 0) return MIN_FEE_RATE;
  const satPerKvb = Math.round(btcPerKvb * 100_000_000);
  return Math.max(MIN_FEE_RATE, Math.ceil(satPerKvb / 1000));
}
