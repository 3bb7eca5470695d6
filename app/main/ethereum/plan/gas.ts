// How much gas a transaction may use. What it doesn't use isn't charged.
import { RpcError } from "../rpc/client.js";
import { TxPlanError } from "./error.js";

/** To an account that isn't a contract: exactly this, always. */
export const GAS_LIMIT_ETH_TRANSFER = 21_000n;

/** Nodes refuse more for one transaction since EIP-7825. */
export const MAX_GAS_LIMIT = 2n ** 24n;

/** An estimate is exact only for the state of the chain that it was made on. */
export function padGasLimit(estimate: bigint): bigint {
  if (estimate <= 0n) throw new TxPlanError("bad-gas", "Invalid gas estimate");
  const padded = (estimate * 125n) / 100n;
  return estimate <= MAX_GAS_LIMIT && padded > MAX_GAS_LIMIT ? MAX_GAS_LIMIT : padded;
}

/**
 * Throws where the node ran the transaction and it failed: the user would pay for nothing. Other refusals, like
 * those of a busy gateway, say nothing about the transaction.
 */
export function assertNoFailedRun(error: unknown): void {
  if (!isFailedRun(error)) return;
  throw new TxPlanError(
    "estimate-reverted",
    `This transaction would fail on-chain: ${error.message}`,
  );
}

/** Besides reverts these are the ends that a contract's code can come to. */
function isFailedRun(error: unknown): error is RpcError {
  if (!(error instanceof RpcError)) return false;
  return error.isRevert || /invalid opcode|gas required exceeds|out of gas/i.test(error.message);
}
