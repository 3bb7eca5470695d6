// The reasons for refusing a transaction before it is sent, as codes that the engine can tell apart.
export type TxPlanErrorCode =
  | "bad-chain"
  | "bad-nonce"
  | "bad-gas"
  | "bad-fee"
  | "bad-address"
  | "bad-amount"
  | "bad-token"
  | "bad-data"
  | "bad-plan"
  | "insufficient-funds"
  | "insufficient-token-funds"
  | "insufficient-eth-for-gas"
  | "estimate-reverted"
  | "transfer-refused"
  | "fee-refused"
  | "fee-below-base"
  | "fee-not-acknowledged"
  | "fee-above-shown"
  | "broadcast-unconfirmed"
  | "nonce-taken"
  | "other-wallet-payment"
  | "earlier-transaction-found"
  | "earlier-transaction-checking"
  | "earlier-transaction-stuck"
  | "earlier-transaction-unsettled";

export class TxPlanError extends Error {
  override readonly name = "TxPlanError";

  /** The details become fields of the error: the amounts behind it, or the transaction that it is about. */
  constructor(
    readonly code: TxPlanErrorCode,
    message: string,
    details: Readonly<Record<string, unknown>> = {},
  ) {
    super(message);
    Object.assign(this, details);
  }
}
