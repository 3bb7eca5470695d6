// What a deposit can ask of an Ethereum wallet outside the application. That wallet holds the keys, signs and
// broadcasts. We only ever learn its answer, and an answer can get lost.
import type { WcSessionSummary } from "../../../contract/records/wallet-connect.js";

export interface OutsideWallet {
  /** Returns at once, without asking the wallet. */
  getSession(): WcSessionSummary;
  /**
   * Prompts the user in the wallet. Resolves to the session afterwards, which may still be on another chain.
   * Rejects if the wallet can't be reached.
   */
  switchToMainnet(): Promise<WcSessionSummary>;
  /** Prompts the user in the wallet, on Ethereum's main network. Never rejects. */
  requestTransaction(transaction: OutsideTransaction): Promise<TransactionOutcome>;
}

/** Quantities are hexadecimal, as in Ethereum's own requests. */
export interface OutsideTransaction {
  /** Must be an account of the paired wallet, in any letter case; otherwise nothing is sent. */
  from: string;
  to: string;
  data: string;
  value: string;
  gas: string;
}

export type TransactionOutcome =
  /** The wallet reports that it broadcast the transaction. */
  | { outcome: "sent"; hash: string }
  /** A clear no: the wallet reports that it didn't do it. */
  | { outcome: "refused"; lacksEther: boolean }
  /** The request never left the application: no wallet is paired, it isn't the right one, or it can't be reached. */
  | { outcome: "unsent"; reason: string; code?: "WC_NO_SESSION" }
  /** There was no clear answer: the user may have approved, or may still approve, and the money may be gone. */
  | { outcome: "unknown" };
