// Asks an order's provider for its status, as long as the order is on the card and may still progress.
import { createLogger } from "../../logger.js";
import { isFollowed } from "../../swap/order/following.js";
import type { SwapOrder } from "../../swap/order/order.js";
import { nameOrder, usablePayTxId } from "../../swap/order/payment-state.js";
import { findOrderId } from "../../swap/order/saved-order.js";
import { applySwapStatusReply } from "../../swap/order/status-reply.js";
import { trackProviderSwap } from "../../swap/providers.js";

export interface OrderPoll {
  order: SwapOrder;
  canAsk: () => boolean;
  /** Called before each request, because the time that has passed may change what the card says. */
  onTick: () => void;
  save: (order: SwapOrder) => Promise<unknown>;
  /** Called after each request, once the order is saved. */
  onAsked: (isAnswered: boolean) => void;
}

const POLL_INTERVAL_MS = 15_000;

const log = createLogger("swap");

/** Sends one request at a time. */
export function pollOrder({ order, canAsk, onTick, save, onAsked }: OrderPoll) {
  let isAsking = false;
  let isStopped = false;
  /** Whether a request was skipped because `canAsk` returned false. */
  let isDue = false;

  /** Answers that arrive after this are dropped. */
  function stop(): void {
    isStopped = true;
    clearInterval(timer);
  }

  /** Call this when `canAsk` may have changed. */
  function catchUp(): void {
    if (isDue) void tick();
  }

  async function tick(): Promise<void> {
    if (isAsking) return;
    isDue = !canAsk();
    if (isDue) return;
    isAsking = true;
    onTick();
    const reply = await askProvider(order);
    if (isStopped) return;
    const isAnswered = applySwapStatusReply(order, reply);
    await save(order);
    isAsking = false;
    if (isStopped) return;
    if (!isFollowed(order)) stop();
    onAsked(isAnswered);
  }

  const timer = setInterval(() => void tick(), POLL_INTERVAL_MS);
  void tick();
  return { stop, catchUp };
}

/** Returns null if there is no answer, or if the provider doesn't know the order. */
export async function askProvider(order: SwapOrder) {
  const { provider } = nameOrder(order);
  try {
    const depositHash = usablePayTxId(order);
    return await trackProviderSwap({ provider, id: findOrderId(order), depositHash });
  } catch (error) {
    log.warn("the state of an order is unknown:", error);
    return null;
  }
}
