// An order that nobody has paid for a day is given up by this wallet, even if its provider goes on waiting.
import { UNPAID_ORDER_MAX_AGE_MS, type SwapOrder } from "./order.js";
import { depositPaymentState, isWaiting } from "./payment-state.js";

/** A silent provider doesn't say that nobody paid: this computer may just have slept, or be offline. */
const SILENT_ORDER_MAX_AGE_MS = 7 * UNPAID_ORDER_MAX_AGE_MS;

interface Asked {
  /** Whether the provider has said how the order stands. */
  isAnswered?: boolean;
  now?: number;
}

/** Meant for the moment after the provider was asked once more. Answers whether the order was given up now. */
export function fileLapsedSwapOrder(
  order: SwapOrder,
  { isAnswered = false, now = Date.now() }: Asked = {},
): boolean {
  const mayBePaid =
    !isWaiting(order) ||
    depositPaymentState(order) !== "none" ||
    // A wallet was asked to sign its deposit, so only the bridge can tell that none came.
    (order.route === "bridge" && !isAnswered) ||
    Boolean(order.envelope.depositHash);
  const maxAgeMs = isAnswered ? UNPAID_ORDER_MAX_AGE_MS : SILENT_ORDER_MAX_AGE_MS;
  if (order.expiredLocally || mayBePaid || !isOlderThan(maxAgeMs, order, now)) return false;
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
export function isOlderThan(ageMs: number, { startedAt = 0 }: SwapOrder, now: number): boolean {
  return startedAt > 0 && now - startedAt > ageMs;
}
