// How much gas a transaction may use. Unused gas isn't charged.
import { RpcError } from "../../ethereum-rpc/client.js";
import { TxPlanError } from "./error.js";

/** What a transfer to an ordinary account uses. From the Glamsterdam upgrade on, a new account takes more. */
export const GAS_LIMIT_ETH_TRANSFER = 21_000n;

/** Since EIP-7825, nodes refuse a transaction with more. */
export const MAX_GAS_LIMIT = 2n ** 24n;

const WOULD_FAIL =
  "Nothing was sent: this payment would fail on the network, because the recipient's contract or the token refuses it. Check the address, or ask the recipient how they can be paid.";
const MAY_FAIL =
  "Nothing was sent: one Ethereum endpoint reports that this payment would fail, and no other one can check that right now. Try again in a minute.";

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
  if (!(error instanceof RpcError) || !error.isRevert) return;
  throw new TxPlanError("estimate-reverted", error.isUnconfirmed ? MAY_FAIL : WOULD_FAIL);
}
