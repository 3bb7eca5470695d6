// An order that nobody has paid for a day is given up by this wallet, whatever the provider says or doesn't.
import { UNPAID_ORDER_MAX_AGE_MS, type SwapOrder } from "./order.js";
import { depositPaymentState, isWaiting } from "./payment-state.js";

/** Meant for the moment after the provider was asked once more. Answers whether the order was given up now. */
export function fileLapsedSwapOrder(order: SwapOrder, now = Date.now()): boolean {
  const mayBePaid =
    !isWaiting(order) ||
    depositPaymentState(order) !== "none" ||
    // Saved only once its deposit has gone out.
    order.route === "bridge" ||
    Boolean(order.envelope.depositHash);
  if (order.expiredLocally || mayBePaid || !isUnpaidTooLong(order, now)) return false;
  order.status = "expired";
  order.expiredLocally = now;
  return true;
}

/** The order did move after all. Answers whether this wallet had given it up. */
export function unfileSwapOrder(order: SwapOrder): boolean {
  if (!order.expiredLocally) return false;
  delete order.expiredLocally;
  if (order.status === "expired") order.status = "waiting";
  return true;
}

/** False when the order's age isn't known. */
export function isUnpaidTooLong({ startedAt = 0 }: SwapOrder, now: number): boolean {
  return startedAt > 0 && now - startedAt > UNPAID_ORDER_MAX_AGE_MS;
}
