// Whether this wallet was asked to pay an order's deposit, and how that ended.
import type { SwapOrderName } from "../../../../contract/records/swap-payments.js";
import { readStatus, readText } from "../read-values.js";
import type { SwapOrder } from "./order.js";
import { ownTxId } from "./tx-ids.js";

/** An "unknown" payment is never repeated: money may have left the wallet. */
export type PaymentState = "none" | "started" | "sent" | "unknown";

/** Orders saved before there were several providers name none. */
const FIRST_PROVIDER = "exolix";
/** Providers only carry out or refund what was confirmed, but some count a deposit before that. */
const WITH_CONFIRMED_DEPOSIT = ["exchanging", "sending", "success", "refunded"];

/** The orders that this page is paying right now. */
export const paying = new Set<string>();

type Named = Pick<SwapOrder, "provider" | "txId">;

/** Identifies an order the way the payment records do. The id is "" if the provider has given none. */
export function nameOrder({ provider, txId }: Named): SwapOrderName {
  return { provider: readStatus(provider) || FIRST_PROVIDER, orderId: readText(txId) };
}

export function orderKey(order: Named): string {
  const { provider, orderId } = nameOrder(order);
  return `${provider}|${orderId}`;
}

/** A started payment that this page isn't making was interrupted, so its outcome is unknown. */
export function depositPaymentState(order: SwapOrder): PaymentState {
  const { payTxId, payment } = order;
  if (ownTxId(payTxId)) return "sent";
  if (payTxId) return "unknown";
  if (!payment) return "none";
  if (payment.state === "sent" && ownTxId(payment.txId)) return "sent";
  return payment.state === "started" && paying.has(orderKey(order)) ? "started" : "unknown";
}

/** Whether a warning not to pay would come too late, or be wrong. */
export function isPastPaying(order: SwapOrder): boolean {
  return depositPaymentState(order) !== "none" || !isWaiting(order);
}

/** Whether the provider has shown no deposit yet. A status that this wallet doesn't know doesn't count as waiting. */
export function isWaiting(order: SwapOrder): boolean {
  return readStatus(order.status) === "waiting" && !order.depositSeenAt;
}

/** Whether another transaction took the deposit's place, and may have cancelled it. */
export function isReplaced({ isDepositReplaced, status }: SwapOrder): boolean {
  return Boolean(isDepositReplaced) && !WITH_CONFIRMED_DEPOSIT.includes(status);
}

/** The transaction id of the deposit that this wallet sent for an order, or "". */
export function usablePayTxId({ direction, payTxId }: SwapOrder): string {
  return direction === "out" ? ownTxId(payTxId) : "";
}
