// Endpoints report what the network charges, and any of them can be wrong. Above these limits the user must
// confirm a fee separately, or it isn't signed at all. A fee exactly at a limit passes.
import type { FeeReason, FeeTier } from "../model.js";
import { TxPlanError } from "../plan/error.js";

const GWEI = 10n ** 9n;

const MAX_FEE_PER_GAS_REFUSE_WEI = 2_000n * GWEI;
const MAX_PRIORITY_FEE_PER_GAS_REFUSE_WEI = 500n * GWEI;

const TOTAL_FEE_CONFIRM_WEI = 10n ** 18n / 50n;
const MAX_FEE_PER_GAS_CONFIRM_WEI = 300n * GWEI;
const FEE_SHARE_OF_AMOUNT_CONFIRM_PERCENT = 10;

type FeeRefusal =
  | { code: "priority-fee-too-high"; maxPriorityFeePerGas: bigint; limitWei: bigint }
  | { code: "max-fee-per-gas-too-high"; maxFeePerGas: bigint; limitWei: bigint };

interface JudgedFee {
  type: "eth" | "token" | "call";
  maxFeePerGas: bigint;
  /** The most that the fee can come to. */
  maxCostWei: bigint;
  /** The ether that the transaction moves. */
  valueWei: bigint;
  /** Set for a series of calls whose total fee the user sees before it begins. */
  expectedCostWei?: bigint;
  /** The user has already agreed to the total. */
  totalShown?: boolean;
}

/** The same record with its amounts as decimal text. */
type Serialized<T> = T extends unknown
  ? { [K in keyof T]: T[K] extends bigint ? string : T[K] }
  : never;

/** Throws if the fee is one that the wallet never signs, even when the user confirms it. */
export function assertFeeAllowed(fee: FeeTier): void {
  const refusal = feeRefusal(fee);
  if (!refusal) return;
  const limit = gweiText(refusal.limitWei);
  const message =
    refusal.code === "priority-fee-too-high"
      ? `The priority fee for this transaction is ${gweiText(refusal.maxPriorityFeePerGas)} gwei per gas.`
      : `The network fee for this transaction is up to ${gweiText(refusal.maxFeePerGas)} gwei per gas.`;
  throw new TxPlanError("fee-refused", `${message} The wallet does not sign above ${limit} gwei.`, {
    feeRefusal: serializeReason(refusal),
  });
}

/** No block takes a transaction below the base fee, and the account's later ones would wait behind it. */
export function assertCoversBaseFee({ maxFeePerGas }: FeeTier, baseFeeWei: bigint): void {
  if (maxFeePerGas >= baseFeeWei) return;
  // Rounded up, so that a max fee of exactly the figure shown is enough.
  const baseFee = gweiText(baseFeeWei + GWEI / 100n - 1n);
  throw new TxPlanError(
    "fee-below-base",
    `The network's base fee is now ${baseFee} gwei. With a lower max fee this payment could wait for days and hold up all later ones, so enter a higher one.`,
    { baseFeeWei },
  );
}

/** The priority fee comes first: all of it is paid, and it raises the max fee. */
function feeRefusal({ maxFeePerGas, maxPriorityFeePerGas }: FeeTier): FeeRefusal | null {
  if (maxPriorityFeePerGas > MAX_PRIORITY_FEE_PER_GAS_REFUSE_WEI) {
    const limitWei = MAX_PRIORITY_FEE_PER_GAS_REFUSE_WEI;
    return { code: "priority-fee-too-high", maxPriorityFeePerGas, limitWei };
  }
  if (maxFeePerGas > MAX_FEE_PER_GAS_REFUSE_WEI) {
    const limitWei = MAX_FEE_PER_GAS_REFUSE_WEI;
    return { code: "max-fee-per-gas-too-high", maxFeePerGas, limitWei };
  }
  return null;
}

/** The reasons why the user must confirm the fee separately. An ordinary fee has none. */
export function feeReasons(fee: JudgedFee): FeeReason[] {
  const { maxFeePerGas, maxCostWei, valueWei } = fee;
  const reasons: FeeReason[] = [];
  const feeWei = fee.expectedCostWei ?? maxCostWei;
  if (!fee.totalShown && feeWei > TOTAL_FEE_CONFIRM_WEI) {
    reasons.push({ code: "fee-total-high", feeWei, limitWei: TOTAL_FEE_CONFIRM_WEI });
  }
  if (maxFeePerGas > MAX_FEE_PER_GAS_CONFIRM_WEI) {
    const limitWei = MAX_FEE_PER_GAS_CONFIRM_WEI;
    reasons.push({ code: "fee-per-gas-high", maxFeePerGas, limitWei });
  }
  // Fee and amount are the same asset only when ether is sent.
  const limitPercent = FEE_SHARE_OF_AMOUNT_CONFIRM_PERCENT;
  if (fee.type === "eth" && maxCostWei * 100n > valueWei * BigInt(limitPercent)) {
    const amountWei = valueWei;
    reasons.push({ code: "fee-share-high", feeWei: maxCostWei, amountWei, limitPercent });
  }
  return reasons;
}

/** Pages can't receive a bigint. */
export function serializeReason<T extends FeeReason | FeeRefusal>(reason: T): Serialized<T> {
  const fields = Object.entries(reason).map(([key, value]) => [
    key,
    typeof value === "bigint" ? value.toString() : (value as string | number),
  ]);
  return Object.fromEntries(fields) as Serialized<T>;
}

/** Truncated to hundredths of a gwei. */
export function gweiText(wei: bigint): string {
  const hundredths = (wei % GWEI) / 10_000_000n;
  const whole = (wei / GWEI).toLocaleString("en-US");
  const fraction = hundredths.toString().padStart(2, "0").replace(/0+$/, "");
  return fraction ? `${whole}.${fraction}` : whole;
}
