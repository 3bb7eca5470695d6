// Whether this wallet was asked to pay an order's deposit, and what came of it.
import { readStatus, readText } from "../read-values.js";
import type { SwapOrder } from "./order.js";
import { ownTxId } from "./tx-ids.js";

/** "unknown" is never paid again: money may have left the wallet. */
export type PaymentState = "none" | "started" | "sent" | "unknown";

/** The orders that this page pays right now. */
export const paying = new Set<string>();

export function orderKey({ provider, txId }: Pick<SwapOrder, "provider" | "txId">): string {
  return `${readStatus(provider)}|${readText(txId)}`;
}

/** A payment that was started and that this page doesn't make was cut off: nobody saw its end. */
export function depositPaymentState(order: SwapOrder): PaymentState {
  const { payTxId, payment } = order;
  if (ownTxId(payTxId)) return "sent";
  if (payTxId) return "unknown";
  if (!payment) return "none";
  if (payment.state === "sent" && ownTxId(payment.txId)) return "sent";
  return payment.state === "started" && paying.has(orderKey(order)) ? "started" : "unknown";
}

/** A warning not to pay would come too late, or be wrong. */
export function isPastPaying(order: SwapOrder): boolean {
  return depositPaymentState(order) !== "none" || !isWaiting(order);
}

/** The provider has shown no deposit yet. A status that this wallet doesn't know isn't waiting. */
export function isWaiting(order: SwapOrder): boolean {
  return readStatus(order.status) === "waiting" && !order.depositSeenAt;
}
