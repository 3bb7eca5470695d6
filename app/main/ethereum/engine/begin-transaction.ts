// What every new transaction of the active account starts from.
import { hexToBigInt } from "../amounts.js";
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
  /** Fails once another account or wallet has taken the place of the one that it is for. */
  assertUnchanged: () => void;
}

/** The reservations are older than any balance that is read after this, so no payment is missing in both. */
export async function beginTransaction(
  session: EthereumSession,
  { to, chooseFee, assertUnchanged }: TransactionStart,
): Promise<{ fields: Omit<TransactionFields, "gasLimit">; reserved: Reservations }> {
  const { manager, chainId, address } = session;
  await settleBeforeSigning(session, to);
  assertUnchanged();
  const [{ maxFeePerGas, maxPriorityFeePerGas }, count] = await Promise.all([
    chooseFee(),
    manager.request("eth_getTransactionCount", [address, "pending"]),
  ]);
  assertUnchanged();
  assertFeeAllowed({ maxFeePerGas, maxPriorityFeePerGas });
  const usual = nextNonce(Number(hexToBigInt(count)), heldNonces(session));
  const nonce = nonceForNext(session, usual, to);
  return {
    fields: { chainId, to, nonce, maxFeePerGas, maxPriorityFeePerGas },
    reserved: pendingReservations(session),
  };
}
