import type { SwapOrder } from "../../swap/order/order.js";
import { nameOrder, usablePayTxId } from "../../swap/order/payment-state.js";
import { findOrderId } from "../../swap/order/saved-order.js";
import { recordProviderSwapRef } from "../../swap/tx-swaps.js";

/** Lets the history of a Zano wallet name the swap that a payment belongs to. */
export function labelTransactions(order: SwapOrder): void {
  const { direction, networkFrom, networkTo, envelope } = order;
  const { provider } = nameOrder(order);
  const swapId = findOrderId(order);
  if (networkFrom === "ZANO") {
    recordProviderSwapRef(usablePayTxId(order), { provider, swapId, direction: "out" });
  }
  if (networkTo === "ZANO" && direction === "in") {
    const payout = envelope.payoutHash || envelope.hashOut?.hash || "";
    recordProviderSwapRef(payout, { provider, swapId, direction: "in" });
  }
}
