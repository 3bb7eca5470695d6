export type DepositErrorCode =
  | "CANCELLED"
  | "ESTIMATE_REVERTED"
  | "ETH_INSUFFICIENT_GAS"
  | "TX_REVERTED"
  | "TX_UNCONFIRMED"
  | "TX_NOT_SENT"
  | "TX_REPLACED"
  | "TX_TIMEOUT";

/** Its message is worded for the user. */
export class DepositError extends Error {
  override readonly name = "DepositError";
  /** Set once the signing wallet has been given the deposit: it may have been sent. */
  uuid?: string;
  /** Null if the wallet's answer was lost. */
  depositTxHash?: string | null;

  constructor(
    readonly code: DepositErrorCode,
    message: string,
  ) {
    super(message);
  }
}
