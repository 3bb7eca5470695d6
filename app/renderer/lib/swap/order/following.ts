// Whether an order may still progress. A provider may carry out or refund a swap long after it has called the
// order expired or failed, because the deposit came late or its support stepped in.
import { isProviderSwapDone } from "../provider-status.js";
import type { SwapOrder } from "./order.js";
import { depositPaymentState } from "./payment-state.js";

const FOLLOWED_AFTER_PAYMENT_MS = 7 * 24 * 60 * 60 * 1000;

/** Whether the wallet goes on asking the order's provider for its status. */
export function isFollowed(order: SwapOrder, now = Date.now()): boolean {
  if (!isProviderSwapDone(order)) return true;
  if (order.status === "success" || wasNeverSigned(order)) return false;
  // The order may have progressed while this computer was off.
  return !isFollowTimeOver(order, now) || (isDepositInDoubt(order) && !order.isAskedLate);
}

/** Whether an order that ended without its payout is too old to progress. */
export function isFollowTimeOver(order: SwapOrder, now: number): boolean {
  const { startedAt = 0, payment, depositSeenAt = 0, expiredLocally = 0 } = order;
  // Only the user knows when they paid from another wallet.
  const paidAt = Math.max(startedAt, payment?.at ?? 0, depositSeenAt, expiredLocally);
  return now - paidAt >= FOLLOWED_AFTER_PAYMENT_MS;
}

/** Whether the provider has given up an order that may have been paid, and hasn't refunded it. */
export function isDepositInDoubt(order: SwapOrder): boolean {
  const isGivenUp = order.status === "expired" || order.status === "failed";
  return isGivenUp && (hasSignsOfPayment(order) || isPaidElsewhere(order));
}

/** Whether this wallet was asked to pay the deposit, or the provider has shown that it holds one. */
export function hasSignsOfPayment(order: SwapOrder): boolean {
  return depositPaymentState(order) !== "none" || Boolean(order.depositSeenAt);
}

/** Whether the deposit was to be paid from another wallet or an exchange, so that only the user knows if it was. */
export function isPaidElsewhere({ route, direction, isAddressGiven }: SwapOrder): boolean {
  if (route === "bridge") return false;
  return direction === "in" || direction === "through" || Boolean(isAddressGiven);
}

/** Whether this wallet itself ended the order, because its deposit to the bridge wasn't made. */
function wasNeverSigned({ route, signError, envelope }: SwapOrder): boolean {
  return route === "bridge" && Boolean(signError) && signError === envelope.failureMessage;
}
