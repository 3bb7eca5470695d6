// Where a page keeps its swap orders, and the only way to change them. The card, a payment and the refresh of
// the other orders may each hold a copy of the same order: one made before another's change is turned down.
import { createLogger } from "../logger.js";
import { swapHistoryEntryId, type SwapHistoryEntry } from "./history-entry.js";
import { createKeptSwaps, putEntry, type EntryFields, type SwapsKey } from "./kept-swaps.js";
import type { SwapOrder } from "./order/order.js";
import { cleanSwapOrder, orderRev } from "./order/saved-order.js";
import { applyKnownPayRecord } from "./pay-records.js";
import { readText } from "./read-values.js";

const log = createLogger("swap");

export interface SwapOrderStoreOptions {
  storageKey: SwapsKey;
  /** What the order's row in the history shows. */
  describe: (order: SwapOrder) => Partial<SwapHistoryEntry>;
}

export type SwapOrderWrite =
  /** `changed` tells whether anything differs from what was saved before. */
  | { ok: true; changed: boolean }
  /** "no-order" has no id, and so can only be on the card. */
  | { ok: false; reason: "storage" | "no-order" }
  /** Another holder has saved the order since this copy was read. `saved` is the order now. */
  | { ok: false; reason: "stale"; saved: SwapOrder };

export type SwapOrderStore = ReturnType<typeof createSwapOrderStore>;

/** One a page, with what its own swaps without an order go into: `history`. */
export function createSwapOrderStore({ storageKey, describe }: SwapOrderStoreOptions) {
  const swaps = createKeptSwaps(storageKey);
  let lastWrite: Promise<unknown> = Promise.resolve();

  const history = {
    /** The newest first. */
    list: () => swaps.read().entries,
    get: (id: string) => swaps.read().entries.find((entry) => entry.id === id) ?? null,
    /** Adds an entry, or changes the one with its id. Answers whether that is on the disk. */
    upsert: (fields: EntryFields) =>
      swaps.change((kept) => ({ ...kept, entries: putEntry(kept.entries, fields) })),
  };

  const findSaved = (orderId: string) => history.get(entryIdOf(orderId))?.envelope ?? null;

  /** A copy of what is saved now, with what the main process knows of its payment. */
  function read(orderId: string): SwapOrder | null {
    const order = findSaved(orderId);
    if (order) applyKnownPayRecord(order);
    return order;
  }

  /** The order that was on the card. */
  function readActive(): SwapOrder | null {
    const { onCard } = swaps.read();
    if (typeof onCard !== "string") return onCard;
    const entry = history.get(onCard);
    return entry && read(entry.orderId);
  }

  /**
   * Puts the order on the card, too, with `onCard`. Answers once it is on the disk; `order` is the saved order
   * again then. Writes wait for each other, so that each sees what the one before has saved.
   */
  function write(order: SwapOrder, { onCard = false } = {}): Promise<SwapOrderWrite> {
    const run = lastWrite.then(() => save(order, onCard));
    lastWrite = run.catch(() => {});
    return run;
  }

  async function save(order: SwapOrder, onCard: boolean): Promise<SwapOrderWrite> {
    const copy = copyToSave(order);
    const orderId = readText(order.txId);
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
    const fields = { ...describeRow(copy), id, kind: "cross", orderId, envelope: { ...copy, rev } };
    const isSaved = await swaps.change((kept) => ({
      entries: putEntry(kept.entries, fields),
      onCard: onCard ? id : kept.onCard,
    }));
    if (isSaved) order.rev = rev;
    return toAnswer(isSaved);
  }

  /** A link that was saved earlier outlives a reply without one. */
  function describeRow(order: SwapOrder): Partial<SwapHistoryEntry> {
    try {
      const { explorerUrl, ...row } = describe(order);
      return explorerUrl ? { ...row, explorerUrl } : row;
    } catch (error) {
      // What the row shows matters less than the order.
      log.error("an order could not be described:", error);
      return {};
    }
  }

  /** The order stays in the history. Answers whether that is on the disk. */
  const clearActive = () => swaps.change((kept) => ({ ...kept, onCard: null }));

  return { history, read, readActive, write, clearActive };
}

const entryIdOf = (orderId: string) => swapHistoryEntryId("cross", orderId);

function toAnswer(isSaved: boolean): SwapOrderWrite {
  return isSaved ? { ok: true, changed: true } : { ok: false, reason: "storage" };
}

/** Without the provider's own record, which nothing reads and which may be of any size. */
function copyToSave(order: SwapOrder): SwapOrder {
  const copy = cleanSwapOrder(order)!;
  delete copy.envelope.raw;
  return copy;
}
