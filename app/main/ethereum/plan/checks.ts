// The checks that apply to every transaction, however it was planned.
import { validateAddress } from "../../../contract/ethereum-address.js";
import { TxPlanError } from "./error.js";
import { GAS_LIMIT_ETH_TRANSFER, MAX_GAS_LIMIT } from "./gas.js";

/** A higher fee comes from a mistake or a dishonest endpoint. */
export const MAX_FEE_PER_GAS_CAP_WEI = 50_000n * 10n ** 9n;

export interface TransactionFields {
  chainId: number;
  nonce: number;
  to: string;
  gasLimit: bigint;
  maxFeePerGas: bigint;
  maxPriorityFeePerGas: bigint;
}

/** Returns the fields with the address in checksum casing, and the most that the fee can come to. */
export function validateCommon({
  chainId,
  nonce,
  to,
  gasLimit,
  maxFeePerGas,
  maxPriorityFeePerGas,
}: TransactionFields): TransactionFields & { maxCostWei: bigint } {
  if (!Number.isInteger(chainId) || chainId <= 0) {
    throw new TxPlanError("bad-chain", "Invalid chain id");
  }
  if (!Number.isInteger(nonce) || nonce < 0) throw new TxPlanError("bad-nonce", "Invalid nonce");
  if (gasLimit < GAS_LIMIT_ETH_TRANSFER || gasLimit > MAX_GAS_LIMIT) {
    throw new TxPlanError("bad-gas", "Gas limit is out of range");
  }
  validateFeeFields({ maxFeePerGas, maxPriorityFeePerGas });
  const payee = validateAddress(to);
  if (!payee.ok) throw new TxPlanError("bad-address", payee.reason);
  return {
    chainId,
    nonce,
    to: payee.address,
    gasLimit,
    maxFeePerGas,
    maxPriorityFeePerGas,
    maxCostWei: gasLimit * maxFeePerGas,
  };
}

function validateFeeFields({
  maxFeePerGas,
  maxPriorityFeePerGas,
}: Pick<TransactionFields, "maxFeePerGas" | "maxPriorityFeePerGas">): void {
  const refuse = (reason: string) => new TxPlanError("bad-fee", reason);
  if (maxFeePerGas <= 0n) throw refuse("maxFeePerGas must be a positive BigInt");
  if (maxFeePerGas > MAX_FEE_PER_GAS_CAP_WEI) throw refuse("maxFeePerGas is implausibly high");
  if (maxPriorityFeePerGas < 0n) {
    throw refuse("maxPriorityFeePerGas must be a non-negative BigInt");
  }
  if (maxPriorityFeePerGas > maxFeePerGas) {
    throw refuse("Priority fee cannot exceed the max fee");
  }
}
