// What a deposit needs of the wallet that signs it: the user's own, or one outside the application.

/** Amounts are hexadecimal quantities. */
export interface BridgeTransaction {
  from: string;
  to: string;
  data: string;
  value: string;
}

export interface SentTransaction {
  hash: string;
  /** The wallet broadcast it itself, and no endpoint has confirmed to have it. */
  broadcastUnconfirmed?: boolean;
  /** Until when the wallet keeps sending it, in epoch milliseconds. */
  resendUntil?: number | null;
  /** Why a node refused it. */
  refusal?: string | null;
}

/** What became of a transaction that will have no receipt. */
export type GivenUpFate =
  | { status: "unsent" | "stopped"; reason?: string }
  | { status: "replaced"; by: "stopped" | "other" };

export interface DepositOptions {
  /** The key of its record. */
  uuid: string;
  /** When its contract begins to refuse the deposit's call, in epoch milliseconds of the computer's clock. */
  validUntil: number;
  /** Called with the hash before anything is sent, by a wallet that knows it then. */
  onSigned: (hash: string) => void;
}

export interface BridgeSigner {
  account: string;
  /** Given `deposit` for the deposit itself, not for its approvals. */
  sendTransaction(
    transaction: BridgeTransaction & { gas: string },
    deposit?: DepositOptions,
  ): Promise<string | SentTransaction>;
  /**
   * Whether this failure of `sendTransaction` says that nothing was sent and nothing will be: the user refused,
   * or the request never left. After any other, the transaction may still be signed.
   */
  isRefusal(error: unknown): boolean;
  /** Null while nothing is known. */
  givenUp?: (hash: string) => GivenUpFate | null;
  /**
   * Signs nothing more from then on, not even what it was just asked for, if it can help it. Called when the deposit
   * is cancelled, and however it ends.
   */
  close?(): void;
}
