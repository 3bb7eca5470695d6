// Pays from the open wallet in steps, so that a payment is known before it leaves and never made twice.
import type { JsonRpcReply } from "../../../bridge/records/wallet-program.js";

export interface PayOptions {
  /** For the time until the payment is built. Nothing has been sent by then. */
  timeoutMs?: number;
}

/** A payment that may have gone out. Its message is marked as such. */
export interface UnknownPayment extends Error {
  txid: string;
}

/**
 * Takes the parameters of the wallet program's `transfer`, and answers its `tx_hash`, `fee` and `amount`.
 * Fails with an `UnknownPayment`, or with a sentence for the user that says why nothing was sent.
 */
export async function pay(_params: unknown, _options: PayOptions = {}): Promise<JsonRpcReply> {
  throw new Error("Payments can't be made yet.");
}
