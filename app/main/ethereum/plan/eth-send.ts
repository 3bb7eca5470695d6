/*
 * Plans a plain ether payment, either of a given amount or of all that the highest fee leaves. The
 * shared checks come first; then the sendable maximum decides whether to refuse, and for a sweep
 * it becomes the value itself.
 */
import type { EthTxPlan } from "../model.js";
import { type TransactionFields, validateCommon } from "./checks.js";
import { TxPlanError } from "./error.js";
import { GAS_LIMIT_ETH_TRANSFER } from "./gas.js";

interface EthSend extends Omit<TransactionFields, "gasLimit"> {
  /** What pending transactions leave of the balance. */
  balanceWei: bigint;
  /** Ignored for a sweep, which sends all that the fee leaves. */
  amountWei?: bigint;
  gasLimit?: bigint;
  sweep?: boolean;
}

export function planEthSend({
  balanceWei,
  amountWei = 0n,
  gasLimit = GAS_LIMIT_ETH_TRANSFER,
  sweep = false,
  ...fields
}: EthSend): Extract<EthTxPlan, { type: "eth" }> {
  const common = validateCommon({ ...fields, gasLimit });
  const { maxCostWei } = common;
  // With a balance of 1,000,000 gwei and 21,000 gas at 10 gwei, the fee can reach 210,000 gwei, so
  // at most 790,000 gwei can be sent.
  const mostWei = maxSendableWei(balanceWei, gasLimit, common.maxFeePerGas);
  if (sweep) {
    if (mostWei === 0n) {
      throw new TxPlanError(
        "insufficient-funds",
        "Balance is too small to send after the network fee",
        { availableWei: balanceWei, maxCostWei },
      );
    }
  } else if (amountWei <= 0n) {
    throw new TxPlanError("bad-amount", "Amount must be a positive BigInt of wei");
  } else if (amountWei > mostWei) {
    throw new TxPlanError(
      "insufficient-funds",
      "Not enough ETH to cover the amount plus network fee",
      { availableWei: balanceWei, neededWei: amountWei + maxCostWei, maxSendableWei: mostWei },
    );
  }
  const valueWei = sweep ? mostWei : amountWei;
  // Can't be negative, since the value is at most `mostWei` by now. For a sweep it is exactly
  // zero.
  const restWei = balanceWei - valueWei - maxCostWei;
  return Object.freeze({ type: "eth", ...common, valueWei, data: "0x", sweep, restWei });
}

function maxSendableWei(balanceWei: bigint, gasLimit: bigint, maxFeePerGas: bigint): bigint {
  const restWei = balanceWei - gasLimit * maxFeePerGas;
  // A negative rest becomes zero, because the sweep above tests for exactly zero and would
  // otherwise plan a negative value.
  return restWei > 0n ? restWei : 0n;
}
