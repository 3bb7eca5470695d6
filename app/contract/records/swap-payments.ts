// The records that keep a swap order from being paid twice.

/** Identifies an order by its swap service and the id that it has there. */
export interface SwapOrderName {
  provider: string;
  orderId: string;
}

/** "started" remains when the application didn't see how the payment ended. */
export type SwapPaymentState = "started" | "sent" | "unknown";

export interface SwapPayRecord extends SwapOrderName {
  state: SwapPaymentState;
  /** When the payment was started, in epoch milliseconds. */
  at: number;
  /** With "sent" only. */
  txId?: string;
}

/** How a payment ended; "refused" when nothing left the wallet. */
export type SwapPayOutcome = "sent" | "unknown" | "refused";

export interface SwapPayEnd extends SwapOrderName {
  /** The token from the answer that allowed the payment to start. */
  token: string;
  outcome: SwapPayOutcome;
  /** With "sent" only. */
  txId?: string;
}

/** When `ok` is true, the payment is saved as started, and only then may a wallet be asked for it. */
export type SwapPayBeginAnswer =
  | { ok: true; token: string }
  /** A wallet was already asked to pay this order. */
  | { ok: false; reason: "recorded"; record: SwapPayRecord }
  | { ok: false; reason: "invalid" | "unreadable" | "storage" };

export type SwapPayEndAnswer =
  { ok: true } | { ok: false; reason: "invalid" | "unreadable" | "not-started" | "storage" };
