// Whether this wallet was asked to pay an order's deposit, and what came of it.
import type { SwapOrderName } from "../../../../contract/records/swap-payments.js";
import { readStatus, readText } from "../read-values.js";
import type { SwapOrder } from "./order.js";
import { ownTxId } from "./tx-ids.js";

/** "unknown" is never paid again: money may have left the wallet. */
export type PaymentState = "none" | "started" | "sent" | "unknown";

/** Of orders from before there were others. */
const FIRST_PROVIDER = "exolix";

/** The orders that this page pays right now. */
export const paying = new Set<string>();

type Named = Pick<SwapOrder, "provider" | "txId">;

/** As the records of payments name an order. The id is "" when its provider has given none. */
export function nameOrder({ provider, txId }: Named): SwapOrderName {
  return { provider: readStatus(provider) || FIRST_PROVIDER, orderId: readText(txId) };
}

export function orderKey(order: Named): string {
  const { provider, orderId } = nameOrder(order);
  return `${provider}|${orderId}`;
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

/** The deposit that this wallet sent for an order, or "". */
export function usablePayTxId({ direction, payTxId }: SwapOrder): string {
  return direction === "out" ? ownTxId(payTxId) : "";
}
