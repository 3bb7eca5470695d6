// The first steps of every new transaction from the active account.
import { assertFeeAllowed } from "../fees/policy.js";
import type { ChosenFee } from "../model.js";
import type { TransactionFields } from "../plan/checks.js";
import type { EthereumSession } from "../session.js";
import { chooseNonce, type NonceChoice } from "./choose-nonce.js";
import { settleBeforeSigning } from "./earlier-transactions.js";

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
}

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
    baseFeeWei,
    replacingNonce,
  };
}
