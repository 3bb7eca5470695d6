import { createLogger } from "../../logger.js";
import type { SwapOrderStore } from "../../swap/order-store.js";
import { trackProviderSwap } from "../../swap/providers.js";
import { refreshOtherOrders } from "../../swap/refresh-orders.js";
import type { OrderCard } from "../order/order-card.js";

export interface FollowHistoryOptions {
  store: SwapOrderStore;
  card: Pick<OrderCard, "getOrder">;
  /** False while the page is locked. */
  canAsk: () => boolean;
  /** Looks for swaps within the wallet's own network whose replies were lost. Returns whether it found any. */
  settleLostSwaps?: () => Promise<boolean>;
  /** Called when a swap has progressed. */
  onChange: () => void;
}

const INTERVAL_MS = 60_000;
/** Slightly less, so that a timer that fires early isn't skipped. */
const MIN_INTERVAL_MS = 55_000;
const ENDED_ORDERS_INTERVAL_MS = 5 * 60_000;

const log = createLogger("swap");

/**
 * Tracks the orders that aren't on the card. The returned function updates them at once, unless that has just
 * been done.
 */
export function followHistory(options: FollowHistoryOptions) {
  const { store, card, canAsk, settleLostSwaps, onChange } = options;
  let askedAt = -Infinity;
  let askedForEndedAt = -Infinity;
  let isAsking = false;

  async function refresh(): Promise<void> {
    if (isAsking || !canAsk() || performance.now() - askedAt < MIN_INTERVAL_MS) return;
    askedAt = performance.now();
    isAsking = true;
    const isWithEnded = askedAt - askedForEndedAt >= ENDED_ORDERS_INTERVAL_MS;
    if (isWithEnded) askedForEndedAt = askedAt;
    const asked = { store, getCard: card.getOrder, isWithEnded, track: trackProviderSwap };
    try {
      await Promise.all([refreshOtherOrders({ ...asked, onSaved: onChange }), searchWallet()]);
    } finally {
      isAsking = false;
    }
  }

  async function searchWallet(): Promise<void> {
    try {
      if (await settleLostSwaps?.()) onChange();
    } catch (error) {
      log.warn("the wallet's history could not be searched for swaps:", error);
    }
  }

  setInterval(() => void refresh(), INTERVAL_MS);
  return () => void refresh();
}
