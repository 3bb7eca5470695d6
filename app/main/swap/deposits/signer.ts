// What a deposit needs from the wallet that signs it, be it the user's wallet in this application or an outside
// one.

/** Amounts are hexadecimal quantities. */
export interface BridgeTransaction {
  from: string;
  to: string;
  data: string;
  value: string;
}

export interface SentTransaction {
  hash: string;
  /** The wallet broadcast it itself, and no endpoint has confirmed that it has it. */
  broadcastUnconfirmed?: boolean;
  /** Until when the wallet keeps sending it, in epoch milliseconds. */
  resendUntil?: number | null;
  /** Why a node refused it. */
  refusal?: string | null;
}

/** What became of a transaction that the wallet no longer waits for. */
export type MissingReceipt =
  | { status: "unsent" | "stopped"; reason?: string }
  | { status: "replaced"; by: "stopped" | "other" };

export interface DepositOptions {
  /** The key of the deposit's record. */
  uuid: string;
  /** When the contract starts to refuse the deposit, in epoch milliseconds of the computer's clock. */
  validUntil: number;
  /** Called with the hash before anything is sent, if the wallet knows it by then. */
  onSigned: (hash: string) => void;
}

export interface BridgeSigner {
  account: string;
  /** `deposit` is given for the deposit itself, not for its approvals. */
  sendTransaction(
    transaction: BridgeTransaction & { gas: string },
    deposit?: DepositOptions,
  ): Promise<string | SentTransaction>;
  /**
   * Whether this error of `sendTransaction` means that nothing was sent and nothing will be: the user refused,
   * or the request never left. After any other error, the transaction may still be signed.
   */
  isRefusal(error: unknown): boolean;
  /**
   * Whether a refusal has to be checked, because only the wallet says so. Wallets on phones also report one after they
   * have sent the transaction and lost the network's answer.
   */
  isUnproven?(refusal: unknown): boolean;
  /** Null as long as the wallet hasn't given up on the transaction. */
  givenUp?: (hash: string) => MissingReceipt | null;
  /**
   * Stops all further signing, if possible even of what was just requested. Called when the deposit is
   * cancelled, and in any case when it ends.
   */
  close?(): void;
}
