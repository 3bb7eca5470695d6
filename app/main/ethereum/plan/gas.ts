// How much gas a transaction may use. Unused gas isn't charged.
import { RpcError } from "../../ethereum-rpc/client.js";
import { TxPlanError } from "./error.js";

/** What a transfer to an ordinary account uses. From the Glamsterdam upgrade on, a new account takes more. */
export const GAS_LIMIT_ETH_TRANSFER = 21_000n;

/** Since EIP-7825, nodes refuse a transaction with more. */
export const MAX_GAS_LIMIT = 2n ** 24n;

/** Adds a margin, since an estimate is exact only for the chain state that it was made on. */
export function padGasLimit(estimate: bigint): bigint {
  if (estimate <= 0n) throw new TxPlanError("bad-gas", "Invalid gas estimate");
  const padded = (estimate * 125n) / 100n;
  return estimate <= MAX_GAS_LIMIT && padded > MAX_GAS_LIMIT ? MAX_GAS_LIMIT : padded;
}

/**
 * Throws if the node ran the transaction and it failed, since the user would pay for nothing. Other refusals,
 * like those of a busy gateway, say nothing about the transaction.
 */
export function assertNoFailedRun(error: unknown): void {
  if (!isFailedRun(error)) return;
  throw new TxPlanError(
    "estimate-reverted",
    `This transaction would fail on-chain: ${error.message}`,
  );
}

/** Besides a revert, these are the ways in which a contract's code can fail. */
function isFailedRun(error: unknown): error is RpcError {
  if (!(error instanceof RpcError)) return false;
  return error.isRevert || /invalid opcode|gas required exceeds|out of gas/i.test(error.message);
}
