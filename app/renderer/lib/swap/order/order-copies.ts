// Keeps track of the copies of one order while a page pays it: the one that was on the card, the one that is
// there now, since a repaint may replace it during any wait, and the saved one.
import { unfileSwapOrder } from "./local-expiry.js";
import type { DepositPayment, SwapOrder } from "./order.js";
import { orderKey } from "./payment-state.js";
import { orderRev } from "./saved-order.js";

export interface OrderHolders {
  /** The order on the card when its payment began. */
  order: SwapOrder;
  /** The object that the card shows now, or null if it shows another order. */
  live: () => SwapOrder | null;
  /** The order as it is saved now, or null. */
  read: (order: SwapOrder) => SwapOrder | null;
  /** True once the order is on disk with its change; false for a copy that another change has overtaken. */
  save: (order: SwapOrder) => Promise<boolean>;
}

export function followOrder({ order, live, read, save }: OrderHolders) {
  const key = orderKey(order);
  let last = order;

  /** Also null if reading the copy fails: an error mustn't interrupt a payment in progress. */
  function find(get: () => SwapOrder | null): SwapOrder | null {
    try {
      const copy = get();
      return copy && orderKey(copy) === key ? copy : null;
    } catch {
      return null;
    }
  }

  const getCurrent = () => (last = find(live) ?? last);

  /** The saved order, if it has changed since `copy` was read. */
  function findNewer(copy: SwapOrder): SwapOrder | null {
    const saved = find(() => read(copy));
    return saved && orderRev(saved) !== orderRev(copy) ? saved : null;
  }

  /** Sets or clears the order's payment, and saves the order. Nothing is awaited before the payment is set. */
  async function mark(payment: DepositPayment | null): Promise<boolean> {
    const copy = getCurrent();
    setPayment(order, payment);
    setPayment(copy, payment);
    return trySave(copy);
  }

  /** Like `mark`, but also changes a copy that was saved in the meantime. Returns the copy that is now current. */
  async function settle(payment: DepositPayment | null): Promise<SwapOrder> {
    if (await mark(payment)) return last;
    const newer = findNewer(last);
    if (!newer) return last;
    setPayment(newer, payment);
    return (await trySave(newer)) ? newer : last;
  }

  const trySave = async (copy: SwapOrder) => save(copy).catch(() => false);

  return { getCurrent, findNewer, mark, settle };
}

function setPayment(order: SwapOrder, payment: DepositPayment | null): void {
  if (!payment) {
    delete order.payment;
    return;
  }
  order.payment = { ...payment };
  if (payment.state === "sent") order.payTxId = payment.txId;
  unfileSwapOrder(order);
}
