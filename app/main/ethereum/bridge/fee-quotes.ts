// What a deposit can cost. It signs up to three transactions over several minutes, so the user agrees to one total
// before it begins, and the engine holds each transaction to its share.
import type { BridgeFeeView } from "../../../contract/records/bridge-deposit.js";
import type { EthereumState } from "../../../contract/records/ethereum.js";
import {
  GAS_FALLBACK_APPROVE,
  GAS_FALLBACK_DEPOSIT,
  GAS_USUAL_TOTAL,
} from "../../swap/deposits/gas-budgets.js";
import type { DepositToken } from "../../swap/deposits/tokens.js";
import { createHeldPlans, PLAN_TTL_MS } from "../../wallets/held-plans.js";
import { quoteCallFees } from "../engine/index.js";
import { feeReasons, serializeReason } from "../fees/policy.js";
import type { FeeReason } from "../model.js";

/** Amounts are in wei. */
export interface BridgeFee {
  token: DepositToken["symbol"];
  walletFile: string | null;
  account: string | null;
  /** The most approvals that the deposit can need. */
  approvals: number;
  /** The most that one approval can cost. */
  approveWei: bigint;
  depositWei: bigint;
  /** The most that all transactions together can cost. */
  totalWei: bigint;
  /** The likely total, at the fee that a block charges now. The user sees both. */
  expectedWei: bigint;
  maxFeePerGas: string;
  maxPriorityFeePerGas: string;
  reasons: FeeReason[];
}

/** Each quote is good for one deposit, so starting a deposit deletes it. */
export const shownFees = createHeldPlans<BridgeFee>({ most: 20 });

/** Throws if the fee is higher than the wallet ever signs. */
export async function quoteBridgeFee(
  { walletFile, address }: EthereumState,
  { symbol, needsZeroReset }: DepositToken,
): Promise<BridgeFee> {
  const fees = await quoteCallFees([GAS_FALLBACK_APPROVE, GAS_FALLBACK_DEPOSIT, GAS_USUAL_TOTAL]);
  const { maxFeePerGas, maxPriorityFeePerGas } = fees;
  const approvals = needsZeroReset ? 2 : 1;
  const [approveWei = 0n, depositWei = 0n] = fees.maxCostWei.map(BigInt);
  const [, , expectedWei = 0n] = fees.expectedCostWei.map(BigInt);
  const totalWei = BigInt(approvals) * approveWei + depositWei;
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

/** Null if the quote has expired, or was made for another wallet, account or token. */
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

/** Stores the fee, so that a deposit can refer to it. */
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
