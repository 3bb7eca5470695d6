// The first steps of every new transaction from the active account.
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import type { RpcManager } from "../../ethereum-rpc/manager.js";
import { hexToBigInt } from "../../ethereum-rpc/quantities.js";
import { askHosts, hasOneHost } from "../../ethereum-rpc/quorum.js";
import { assertFeeAllowed } from "../fees/policy.js";
import type { FeeTier } from "../model.js";
import type { TransactionFields } from "../plan/checks.js";
import { nextNonce } from "../plan/nonce.js";
import { heldNonces, nonceForNext } from "./nonces.js";
import { pendingReservations, type Reservations } from "./reservations.js";
import type { EthereumSession } from "./session.js";
import { settleBeforeSigning } from "./settle-before-signing.js";

interface TransactionStart {
  /** The payee, or the contract. */
  to: string;
  chooseFee: () => Promise<FeeTier>;
  /** Throws once the user has switched to another account or wallet. */
  assertUnchanged: () => void;
}

/** The reservations are taken before the caller reads any balance, so no payment can be missing from both. */
export async function beginTransaction(
  session: EthereumSession,
  { to, chooseFee, assertUnchanged }: TransactionStart,
): Promise<{ fields: Omit<TransactionFields, "gasLimit">; reserved: Reservations }> {
  const { manager, chainId, address } = session;
  await settleBeforeSigning(session, to);
  assertUnchanged();
  const [{ maxFeePerGas, maxPriorityFeePerGas }, count] = await Promise.all([
    chooseFee(),
    countTransactions(manager, address),
  ]);
  assertUnchanged();
  assertFeeAllowed({ maxFeePerGas, maxPriorityFeePerGas });
  const usual = nextNonce(count, heldNonces(session));
  const nonce = nonceForNext(session, usual, to);
  return {
    fields: { chainId, to, nonce, maxFeePerGas, maxPriorityFeePerGas },
    reserved: pendingReservations(session),
  };
}

/**
 * The number of the account's transactions, including another wallet's pending ones, as far as two endpoints
 * have counted them. If the count were too high, this payment and all later ones would wait forever.
 */
async function countTransactions(manager: RpcManager, address: string): Promise<number> {
  const count = async (request: RpcRequest, block: "pending" | "latest") =>
    Number(hexToBigInt(await request("eth_getTransactionCount", [address, block])));
  const { answers } = await askHosts(manager, (request) => count(request, "pending"));
  const [highest, second] = answers.toSorted((one, other) => other - one);
  if (second !== undefined) return second;
  // The others are silent, and a single pool can be wrong.
  return hasOneHost(manager) ? highest! : count(manager.request, "latest");
}
