// Asks the providers for the status of a page's orders that may still progress, except the one on the card, which
// is polled separately.
import { createLogger } from "../logger.js";
import { isFollowed } from "./order/following.js";
import type { SwapOrder } from "./order/order.js";
import { nameOrder, usablePayTxId } from "./order/payment-state.js";
import { findOrderId } from "./order/saved-order.js";
import { applySwapStatusReply } from "./order/status-reply.js";
import type { SwapOrderStore } from "./order-store.js";
import { isProviderSwapDone } from "./provider-status.js";
import type { TypedSwapReply } from "./typed-reply.js";

export interface RefreshOptions {
  store: SwapOrderStore;
  /** The order on the card, or null. */
  getCard: () => SwapOrder | null;
  /** Whether to ask about expired, failed and refunded orders, too. They rarely progress. */
  isWithEnded: boolean;
  /** Asks the order's provider for its status. `depositHash` is this wallet's own deposit, or "". */
  track: (order: { provider: string; id: string; depositHash: string }) => Promise<TypedSwapReply>;
  /** Called after each order that was saved with a change. */
  onSaved: () => void;
}

const log = createLogger("swap");

/** Asks one after the other, newest first. If a provider fails, only its own order isn't updated. */
export async function refreshOtherOrders(options: RefreshOptions): Promise<void> {
  const { store, onSaved } = options;
  for (const { id } of store.history.list()) {
    if (await refreshOrder(id, options)) onSaved();
  }
}

/** Returns whether anything has changed. */
async function refreshOrder(
  entryId: string,
  { store, getCard, isWithEnded, track }: RefreshOptions,
): Promise<boolean> {
  /** Called again after every wait, because the order may have ended or been put on the card. */
  function findDue(): SwapOrder | null {
    const saved = store.history.get(entryId)?.envelope;
    if (!saved || findOrderId(saved) === findOrderId(getCard() ?? {})) return null;
    return isFollowed(saved) && (isWithEnded || !isProviderSwapDone(saved)) ? saved : null;
  }

  const due = findDue();
  if (!due) return false;
  const { provider, orderId } = nameOrder(due);
  const depositHash = usablePayTxId(due);
  const reply = await track({ provider, id: orderId, depositHash }).catch((error: unknown) => {
    log.warn("history status refresh failed:", entryId, error);
    return null;
  });
  const order = findDue() && store.read(orderId);
  if (!order) return false;
  applySwapStatusReply(order, reply);
  return (await store.write(order)).changed;
}
