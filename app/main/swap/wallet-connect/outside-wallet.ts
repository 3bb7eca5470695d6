// What a deposit can ask of an Ethereum wallet outside the application. That wallet holds the keys,
// signs and broadcasts; all we ever learn is its answer, and an answer can get lost.
import type { WcSessionSummary } from "../../../contract/records/wallet-connect.js";

export interface OutsideWallet {
  /** Known at once; asks nobody. */
  getSession(): WcSessionSummary;
  /**
   * Prompts the user in the wallet. Answers the session afterwards, which may still be on another chain.
   * Rejects when the wallet can't be reached.
   */
  switchToMainnet(): Promise<WcSessionSummary>;
  /** Prompts the user in the wallet, on Ethereum's main network. Never rejects. */
  requestTransaction(transaction: OutsideTransaction): Promise<TransactionOutcome>;
}

/** Quantities are hexadecimal, as Ethereum's own requests have them. */
export interface OutsideTransaction {
  /** Must be an account of the paired wallet, in any case; otherwise nothing is sent. */
  from: string;
  to: string;
  data: string;
  value: string;
  gas: string;
}

export type TransactionOutcome =
  /** The wallet says that it broadcast the transaction. */
  | { outcome: "sent"; hash: string }
  /** A clear no: the wallet answered that it did not do it, in these words of its own, if any. */
  | { outcome: "refused"; reason: string }
  /** The request never left the application: no paired wallet, or not the one that was meant. */
  | { outcome: "unsent"; reason: string; code?: "WC_NO_SESSION" }
  /**
   * No clear answer came: the user may have approved, or may still approve, and the money be gone. The reason is what
   * the wallet said, "" when it said nothing.
   */
  | { outcome: "unknown"; reason: string };
