// Offers the swap of an order that came to nothing again, so that the user needn't enter it a second time.
import { recordedDeposit } from "../../swap/order/deposit.js";
import { hasSignsOfPayment } from "../../swap/order/following.js";
import type { SwapOrder } from "../../swap/order/order.js";
import { isPayTimeOver } from "../../swap/order/payability.js";
import { isPastPaying } from "../../swap/order/payment-state.js";
import { mapProviderStatus } from "../../swap/provider-status.js";
import type { FilledSwap } from "../form/form-state.js";
import type { DepositPayer } from "../page.js";
import { findAsset, hasDepositFailed } from "./describe-order.js";

/** Null if the order is complete, may have been paid, or has assets that are no longer offered. */
export function findSwapToRepeat(order: SwapOrder, payer: DepositPayer): FilledSwap | null {
  const isStopped =
    !isPastPaying(order) && (order.depositConflict !== undefined || isPayTimeOver(order));
  const hasFailed =
    order.status === "refunded" ||
    (!mapProviderStatus(order.status).ok && !hasSignsOfPayment(order)) ||
    hasDepositFailed(order, payer.findTrouble);
  const { amount, ...pair } = recordedDeposit(order);
  const from = findAsset(pair.coinFrom, pair.networkFrom);
  const to = findAsset(pair.coinTo, pair.networkTo);
  if (!(isStopped || hasFailed) || !from || !to) return null;
  const { direction, withdrawalAddress = "", withdrawalExtraId: payoutMemo, refundAddress } = order;
  // The form itself finds the addresses of the open wallet.
  return {
    from: { ...from, isOwn: direction === "out" },
    to: { ...to, isOwn: direction === "in" },
    amount,
    payoutAddress: direction === "in" ? "" : withdrawalAddress,
    payoutMemo,
    refundAddress: direction === "out" ? "" : refundAddress,
    // A form that is set to fixed rates would hide the bridge, which has none.
    ...(order.route === "bridge" && { chosen: { provider: order.provider!, rateType: "float" } }),
  };
}
