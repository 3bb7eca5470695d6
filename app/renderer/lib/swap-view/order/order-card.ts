// The order on the card: made, saved, followed to its end, and paid from this wallet once.
import type { SwapOrder } from "../../swap/order/order.js";
import type { SwapOrderStore } from "../../swap/order-store.js";
import type { SwapChoice } from "../form/figures.js";
import type { SwapPage } from "../page.js";
import type { CardPhase, OrderActions, OrderFigures, ResultFigures } from "./figures.js";

export interface OrderCardOptions {
  page: SwapPage;
  store: SwapOrderStore;
  /** The card, or an order in the history, has changed. */
  onChange: () => void;
  /** The card is empty again. */
  onLeft: () => void;
}

export interface OrderCard {
  getPhase: () => CardPhase;
  getOrder: () => SwapOrder | null;
  /** Null while the card is empty. */
  getFigures: () => OrderFigures | null;
  getResult: () => ResultFigures | null;
  actions: OrderActions;
  /** Makes the order at its provider and puts it on the card. Fails with a sentence for the user. */
  create: (choice: SwapChoice) => Promise<void>;
  /** Puts an order on the card, saves it, and follows it as soon as it has an id. */
  put: (order: SwapOrder) => Promise<boolean>;
  /** Saves a change of an order, on the card or not. False when it isn't on the disk. */
  save: (order: SwapOrder) => Promise<boolean>;
  /** Takes an order away for which nothing was deposited. */
  drop: (order: SwapOrder) => Promise<void>;
  /** Puts a saved order back on the card. */
  resume: (orderId: string) => Promise<void>;
  /** The order that was on the card when the page closed. Once, after the payment records are read. */
  restore: () => Promise<void>;
  /** Back to the form. The order stays in the history. */
  leave: () => Promise<void>;
}

export function createOrderCard(options: OrderCardOptions): OrderCard {
  void options;
  throw new Error("not built");
}
