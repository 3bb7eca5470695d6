// How much gas a transaction may use. What it doesn't use isn't charged.
import { TxPlanError } from "./error.js";

/** To an account that isn't a contract: exactly this, always. */
export const GAS_LIMIT_ETH_TRANSFER = 21_000n;

/** An estimate is exact only for the state of the chain that it was made on. */
export function padGasLimit(estimate: bigint): bigint {
  if (estimate <= 0n) throw new TxPlanError("bad-gas", "Invalid gas estimate");
  return (estimate * 125n) / 100n;
}

/**
 * The budget for want of an estimate. Fails where the node ran the transaction and it failed: the user would
 * pay for nothing. Other refusals, like those of a busy gateway, say nothing about the transaction.
 */
export function gasLimitFromEstimateError(error: unknown, fallback: bigint): bigint {
  if (!isFailedRun(error)) return fallback;
  const reason = (error as Error).message || "the gas estimate reverted";
  throw new TxPlanError("estimate-reverted", `This transaction would fail on-chain: ${reason}`);
}

/** Besides reverts these are the ends that a contract's code can come to. */
function isFailedRun(error: unknown): boolean {
  const { code, rpcCode, message } = error as Error & { code?: unknown; rpcCode?: unknown };
  if (code !== "RPC_ERROR") return false;
  return rpcCode === 3 || /revert|invalid opcode|gas required exceeds|out of gas/i.test(message);
}
