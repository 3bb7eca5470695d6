// The first steps of every new transaction from the active account.
import { assertFeeAllowed } from "../fees/policy.js";
import type { ChosenFee } from "../model.js";
import type { TransactionFields } from "../plan/checks.js";
import type { EthereumSession } from "../session.js";
import { chooseNonce, type NonceChoice } from "./choose-nonce.js";
import { settleBeforeSigning } from "./earlier-transactions.js";
import { pendingReservations, type Reservations } from "./reservations.js";

interface TransactionStart {
  /** The payee, or the contract. */
  to: string;
  chooseFee: () => Promise<ChosenFee>;
  /** Throws once the user has switched to another account or wallet. */
  assertUnchanged: () => void;
}

interface BegunTransaction
  extends Pick<NonceChoice, "replacingNonce">, Pick<ChosenFee, "baseFeeWei"> {
  fields: Omit<TransactionFields, "gasLimit">;
  reserved: Reservations;
}

/** The reservations are taken before the caller reads any balance, so no payment can be missing from both. */
export async function beginTransaction(
  session: EthereumSession,
  { to, chooseFee, assertUnchanged }: TransactionStart,
): Promise<BegunTransaction> {
  await settleBeforeSigning(session, to);
  assertUnchanged();
  const [fee, { nonce, replacingNonce }] = await Promise.all([
    chooseFee(),
    chooseNonce(session, to, assertUnchanged),
  ]);
  const { maxFeePerGas, maxPriorityFeePerGas, baseFeeWei } = fee;
  assertUnchanged();
  assertFeeAllowed(fee);
  return {
    fields: { chainId: session.chainId, to, nonce, maxFeePerGas, maxPriorityFeePerGas },
    reserved: pendingReservations(session),
    baseFeeWei,
    replacingNonce,
  };
}
