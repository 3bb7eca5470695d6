// Offers the swap of an order that came to nothing again, so that the user needn't enter it a second time.
import { recordedDeposit } from "../../swap/order/deposit.js";
import type { SwapOrder } from "../../swap/order/order.js";
import { isPayTimeOver } from "../../swap/order/payability.js";
import { isPastPaying } from "../../swap/order/payment-state.js";
import { mapProviderStatus } from "../../swap/provider-status.js";
import type { FilledSwap } from "../form/swap-form.js";
import type { DepositPayer } from "../page.js";
import { findAsset, hasDepositFailed } from "./describe-order.js";

/** Null if the order is complete or may still be, or if its assets are no longer offered. */
export function findSwapToRepeat(order: SwapOrder, payer: DepositPayer): FilledSwap | null {
  const isStopped =
    !isPastPaying(order) && (order.depositConflict !== undefined || isPayTimeOver(order));
  const hasFailed = !mapProviderStatus(order.status).ok || hasDepositFailed(order, payer);
  const { amount, ...pair } = recordedDeposit(order);
  const from = findAsset(pair.coinFrom, pair.networkFrom);
  const to = findAsset(pair.coinTo, pair.networkTo);
  if (!(isStopped || hasFailed) || !from || !to) return null;
  // The form itself finds the address of the open wallet.
  const payoutAddress = order.direction === "in" ? "" : (order.withdrawalAddress ?? "");
  return { from, to, amount, payoutAddress };
}
