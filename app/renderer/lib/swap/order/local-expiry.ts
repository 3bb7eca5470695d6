// Gives up an order that has been unpaid for a day, even if its provider goes on waiting.
import { UNPAID_ORDER_MAX_AGE_MS, type SwapOrder } from "./order.js";
import { depositPaymentState, isWaiting } from "./payment-state.js";

/** No answer from the provider doesn't mean that nothing was paid: this computer may have been asleep or offline. */
const SILENT_ORDER_MAX_AGE_MS = 7 * UNPAID_ORDER_MAX_AGE_MS;

interface Asked {
  /** Whether the provider has reported the order's status. */
  isAnswered?: boolean;
  now?: number;
}

/** Call this after the provider was asked once more. */
export function fileLapsedSwapOrder(
  order: SwapOrder,
  { isAnswered = false, now = Date.now() }: Asked = {},
): void {
  const mayBePaid =
    !isWaiting(order) ||
    depositPaymentState(order) !== "none" ||
    // A wallet was asked to sign this order's deposit, so only the bridge can tell that none arrived.
    (order.route === "bridge" && !isAnswered) ||
    Boolean(order.envelope.depositHash);
  const maxAgeMs = isAnswered ? UNPAID_ORDER_MAX_AGE_MS : SILENT_ORDER_MAX_AGE_MS;
  if (order.expiredLocally || mayBePaid || !isOlderThan(maxAgeMs, order, now)) return;
  order.status = "expired";
  order.expiredLocally = now;
}

/** Reopens an order that this wallet had given up, because it progressed after all. */
export function unfileSwapOrder(order: SwapOrder): void {
  if (!order.expiredLocally) return;
  delete order.expiredLocally;
  if (order.status === "expired") order.status = "waiting";
}

/** False if the order's age is unknown. */
export function isOlderThan(ageMs: number, { startedAt = 0 }: SwapOrder, now: number): boolean {
  return startedAt > 0 && now - startedAt > ageMs;
}
