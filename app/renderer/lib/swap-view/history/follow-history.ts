import type { SwapOrderStore } from "../../swap/order-store.js";
import { trackProviderSwap } from "../../swap/providers.js";
import { refreshOtherOrders } from "../../swap/refresh-orders.js";
import type { OrderCard } from "../order/order-card.js";

export interface FollowHistoryOptions {
  store: SwapOrderStore;
  card: Pick<OrderCard, "getOrder">;
  /** False behind the lock screen. */
  canAsk: () => boolean;
  /** An order has moved on. */
  onChange: () => void;
}

const INTERVAL_MS = 60_000;
/** A little less, so that a timer that comes early isn't in vain. */
const MIN_INTERVAL_MS = 55_000;

/** Follows the orders that aren't on the card. What it answers does so at once, unless that was done just now. */
export function followHistory({ store, card, canAsk, onChange }: FollowHistoryOptions) {
  let askedAt = -Infinity;
  let isAsking = false;

  async function refresh(): Promise<void> {
    if (isAsking || !canAsk() || performance.now() - askedAt < MIN_INTERVAL_MS) return;
    askedAt = performance.now();
    isAsking = true;
    try {
      const getCard = card.getOrder;
      await refreshOtherOrders({ store, getCard, track: trackProviderSwap, onSaved: onChange });
    } finally {
      isAsking = false;
    }
  }

  setInterval(() => void refresh(), INTERVAL_MS);
  return () => void refresh();
}
