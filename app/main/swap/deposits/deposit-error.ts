export type DepositErrorCode =
  | "CANCELLED"
  | "ESTIMATE_REVERTED"
  | "ETH_INSUFFICIENT_GAS"
  | "TX_REVERTED"
  | "TX_UNCONFIRMED"
  | "TX_NOT_SENT"
  | "TX_REPLACED"
  | "TX_TIMEOUT";

/** With a sentence for the user. */
export class DepositError extends Error {
  override readonly name = "DepositError";
  /** Set once the deposit was handed to the wallet that signs: it may have gone out. */
  uuid?: string;
  /** Null when the wallet's answer got lost. */
  depositTxHash?: string | null;

  constructor(
    readonly code: DepositErrorCode,
    message: string,
  ) {
    super(message);
  }
}
