/*
 * Turns the fields of a contract call into a frozen plan, or throws a `TxPlanError` whose code
 * names the problem. The shared checks run first, because the highest fee that they return is part
 * of the sum compared with the balance.
 */
import type { EthTxPlan } from "../model.js";
import { type TransactionFields, validateCommon } from "./checks.js";
import { TxPlanError } from "./error.js";

interface ContractCall extends TransactionFields {
  /** Built in the main process. The gas limit was estimated for exactly this data. */
  data: string;
  valueWei?: bigint;
  /** What pending transactions leave of the balance. */
  ethBalanceWei: bigint;
}

export function planContractCall({
  data,
  valueWei = 0n,
  ethBalanceWei,
  ...fields
}: ContractCall): Extract<EthTxPlan, { type: "call" }> {
  const common = validateCommon(fields);
  // Digits must come in pairs, so `0xabc` is refused, while a bare `0x` passes as empty calldata.
  if (!/^0x(?:[0-9a-f]{2})*$/i.test(data)) {
    throw new TxPlanError("bad-data", "Calldata must be a 0x-prefixed hex string");
  }
  if (valueWei < 0n) {
    throw new TxPlanError("bad-amount", "Call value must be a non-negative BigInt of wei");
  }
  // With a gas limit of 100,000 at 20 gwei and a value of 0.01 ETH, this is 0.012 ETH. A balance
  // of exactly that much is enough.
  const neededWei = valueWei + common.maxCostWei;
  if (neededWei > ethBalanceWei) {
    throw new TxPlanError(
      "insufficient-funds",
      "Not enough ETH to cover this contract call plus network fee",
      { availableWei: ethBalanceWei, neededWei },
    );
  }
  return Object.freeze({ type: "call", ...common, valueWei, data });
}
