// Stores a page's swap orders, and is the only way to change them. The card, a payment and the refresh of the
// other orders may each hold a copy of the same order, so a copy is refused if the order has changed since it
// was read.
import { describeOrder, swapHistoryEntryId } from "./history-entry.js";
import { createKeptSwaps, putEntry, type EntryFields, type SwapsKey } from "./kept-swaps.js";
import type { SwapOrder } from "./order/order.js";
import { cleanSwapOrder, findOrderId, orderRev } from "./order/saved-order.js";
import { applyKnownPayRecord } from "./pay-records.js";

export type SwapOrderWrite =
  /** `changed` says whether anything differs from what was saved before. */
  | { ok: true; changed: boolean }
  /** "no-order" means that the order has no id yet, and so can only be on the card. */
  | { ok: false; reason: "storage" | "no-order" }
  /** The order was changed elsewhere since this copy was read. `saved` is the order now. */
  | { ok: false; reason: "stale"; saved: SwapOrder };

export type SwapOrderStore = ReturnType<typeof createSwapOrderStore>;

/** Each page has one. Its `history` also takes the page's own swaps, which have no order. */
export function createSwapOrderStore(storageKey: SwapsKey) {
  const swaps = createKeptSwaps(storageKey);
  let lastChange: Promise<unknown> = Promise.resolve();

  /** Changes run one after the other, so that each sees what the previous one has saved. */
  function enqueue<Answer>(change: () => Promise<Answer>): Promise<Answer> {
    const run = lastChange.then(change);
    lastChange = run.catch(() => {});
    return run;
  }

  const history = {
    /** Newest first. */
    list: () => swaps.read().entries,
    get: (id: string) => swaps.read().entries.find((entry) => entry.id === id) ?? null,
    /** Adds an entry, or changes the one with its id. Returns whether that is on disk. */
    upsert: (fields: EntryFields) =>
      swaps.change((kept) => ({ ...kept, entries: putEntry(kept.entries, fields) })),
    remove: (id: string) =>
      swaps.change((kept) => ({
        ...kept,
        entries: kept.entries.filter((entry) => entry.id !== id),
      })),
  };

  const findSaved = (orderId: string) => history.get(entryIdOf(orderId))?.envelope ?? null;

  /** Returns a copy of what is saved now, with what the main process knows about its payment. */
  function read(orderId: string): SwapOrder | null {
    const order = findSaved(orderId);
    if (order) applyKnownPayRecord(order);
    return order;
  }

  /** The order that was last on the card. */
  function readActive(): SwapOrder | null {
    const { onCard } = swaps.read();
    if (typeof onCard !== "string") return onCard;
    const entry = history.get(onCard);
    return entry && read(entry.orderId);
  }

  /**
   * With `onCard`, the order is put on the card, too. Resolves once it is on disk; `order` then matches the
   * saved one again.
   */
  function write(order: SwapOrder, { onCard = false } = {}): Promise<SwapOrderWrite> {
    return enqueue(() => save(order, onCard));
  }

  async function save(order: SwapOrder, onCard: boolean): Promise<SwapOrderWrite> {
    const copy = copyToSave(order);
    const orderId = findOrderId(copy);
    if (!orderId) {
      if (!onCard) return { ok: false, reason: "no-order" };
      return toAnswer(await swaps.change((kept) => ({ ...kept, onCard: copy })));
    }

    const saved = findSaved(orderId);
    if (saved && orderRev(saved) !== orderRev(order)) {
      return { ok: false, reason: "stale", saved: read(orderId) ?? saved };
    }
    const id = entryIdOf(orderId);
    const isChanged = JSON.stringify(copy) !== JSON.stringify(saved);
    if (!isChanged && (!onCard || swaps.read().onCard === id)) return { ok: true, changed: false };

    const rev = orderRev(order) + (isChanged ? 1 : 0);
    const fields = {
      ...describeOrder(copy),
      id,
      kind: "cross",
      orderId,
      envelope: { ...copy, rev },
    };
    const isSaved = await swaps.change((kept) => ({
      entries: putEntry(kept.entries, fields),
      onCard: onCard ? id : kept.onCard,
    }));
    if (isSaved) order.rev = rev;
    return toAnswer(isSaved);
  }

  /** The order stays in the history. Returns whether the change is on disk. */
  const clearActive = () => enqueue(() => swaps.change((kept) => ({ ...kept, onCard: null })));

  /**
   * Removes the order from the history and the card: for a bridge order, once it is certain that nothing was
   * deposited. Returns whether the change is on disk.
   */
  function remove(order: SwapOrder): Promise<boolean> {
    const id = entryIdOf(findOrderId(order));
    return enqueue(() =>
      swaps.change(({ entries, onCard }) => {
        const isOnCard = typeof onCard === "string" ? onCard === id : onCard?.runId === order.runId;
        return {
          entries: entries.filter((entry) => entry.id !== id),
          onCard: isOnCard ? null : onCard,
        };
      }),
    );
  }

  return { history, read, readActive, write, clearActive, remove };
}

const entryIdOf = (orderId: string) => swapHistoryEntryId("cross", orderId);

function toAnswer(isSaved: boolean): SwapOrderWrite {
  return isSaved ? { ok: true, changed: true } : { ok: false, reason: "storage" };
}

/** Leaves out the provider's own record, which nothing reads and which may be of any size. */
function copyToSave(order: SwapOrder): SwapOrder {
  const copy = cleanSwapOrder(order)!;
  delete copy.envelope.raw;
  return copy;
}
