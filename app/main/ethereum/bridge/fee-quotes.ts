// What a deposit can cost. It signs up to three transactions over minutes, so the user agrees to one figure before
// it begins, and the engine holds each transaction to its share of it.
import type { BridgeFeeView } from "../../../contract/records/bridge-deposit.js";
import type { EthereumState } from "../../../contract/records/ethereum.js";
import { GAS_FALLBACK_APPROVE, GAS_FALLBACK_DEPOSIT } from "../../swap/deposits/gas-budgets.js";
import type { DepositToken } from "../../swap/deposits/tokens.js";
import { createHeldPlans, PLAN_TTL_MS } from "../../wallets/held-plans.js";
import { quoteCallFees } from "../engine/index.js";
import { feeReasons, serializeReason } from "../fees/policy.js";
import type { FeeReason } from "../model.js";

/** Amounts are wei. */
export interface BridgeFee {
  token: DepositToken["symbol"];
  walletFile: string | null;
  account: string | null;
  /** How many there can be. */
  approvals: number;
  /** The most that one approval can cost. */
  approveWei: bigint;
  depositWei: bigint;
  /** The most that all can cost: the figure that is shown. */
  totalWei: bigint;
  /** At the fee that a block charges now. */
  expectedWei: bigint;
  maxFeePerGas: string;
  maxPriorityFeePerGas: string;
  reasons: FeeReason[];
}

/** Each is good for one deposit, so whoever starts one deletes it. */
export const shownFees = createHeldPlans<BridgeFee>({ most: 20 });

/** Fails for a fee that the wallet never signs. */
export async function quoteBridgeFee(
  { walletFile, address }: EthereumState,
  { symbol, needsZeroReset }: DepositToken,
): Promise<BridgeFee> {
  const fees = await quoteCallFees([GAS_FALLBACK_APPROVE, GAS_FALLBACK_DEPOSIT]);
  const { maxFeePerGas, maxPriorityFeePerGas } = fees;
  const approvals = needsZeroReset ? 2 : 1;
  const [approveWei = 0n, depositWei = 0n] = fees.maxCostWei.map(BigInt);
  const [expectedApproveWei = 0n, expectedDepositWei = 0n] = fees.expectedCostWei.map(BigInt);
  const totalWei = BigInt(approvals) * approveWei + depositWei;
  const expectedWei = BigInt(approvals) * expectedApproveWei + expectedDepositWei;
  const reasons = feeReasons({
    type: "call",
    maxFeePerGas: BigInt(maxFeePerGas),
    maxCostWei: totalWei,
    expectedCostWei: expectedWei,
    valueWei: 0n,
  });
  return {
    token: symbol,
    walletFile,
    account: address,
    approvals,
    approveWei,
    depositWei,
    totalWei,
    expectedWei,
    maxFeePerGas,
    maxPriorityFeePerGas,
    reasons,
  };
}

/** Null once it has to be shown anew, or when it was shown for something else. */
export function findShownFee(
  feeQuoteId: string,
  { walletFile, address }: EthereumState,
  token: string,
): BridgeFee | null {
  const fee = shownFees.peek(feeQuoteId);
  const isForThis =
    fee?.walletFile === walletFile && fee.account === address && fee.token === token.toUpperCase();
  return isForThis ? fee : null;
}

/** Keeps the fee, so that a deposit can name it. */
export function showFee(fee: BridgeFee): BridgeFeeView {
  const { token, approvals, maxFeePerGas, maxPriorityFeePerGas } = fee;
  return {
    feeQuoteId: shownFees.hold(fee),
    token,
    transactions: approvals + 1,
    maxFeePerGas,
    maxPriorityFeePerGas,
    approveMaxCostWei: String(fee.approveWei),
    depositMaxCostWei: String(fee.depositWei),
    maxCostWei: String(fee.totalWei),
    expectedCostWei: String(fee.expectedWei),
    feeReasons: fee.reasons.map(serializeReason),
    validForMs: PLAN_TTL_MS,
  };
}
