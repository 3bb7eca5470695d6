// Which swap stands behind a transaction on the Zano network. The chain shows no more than a payment to a
// provider, or one from it.
import { createLogger } from "../logger.js";
import { createKeptRecord } from "../page/kept-record.js";
import { readTime } from "./read-values.js";

export interface SwapRef {
  provider: string;
  /** The provider's id of the order. */
  swapId: string;
  /** "out" for the deposit, "in" for the payout. */
  direction: "in" | "out" | "";
  /** Both sides, as "0.001 BTC", where the deposit was made on another network. */
  fromText: string;
  toText: string;
}

export interface SettledDeposit {
  orderId: string;
  /** Of the payout's transaction, or "". */
  settlementHash: string;
  fromText: string;
  toText: string;
  /** The payout, in qUSD. */
  toAmount: number;
}

interface StoredRef extends Partial<SwapRef> {
  /** When it was written down, in epoch milliseconds. */
  ts?: number;
  /** Of an order whose payout isn't found yet. */
  toAmount?: number;
  /** All that earlier versions wrote down of an order. */
  exolixId?: string;
}

const MAX_ENTRIES = 1000;
/** In front of the order's id, where a payout has no hash yet. */
const WAITING = "order:";
const MATCH_TIME_WINDOW_MS = 6 * 60 * 60_000;
/** In qUSD, and as a share of the amount: providers round. */
const MATCH_ABS_TOLERANCE = 0.01;
const MATCH_REL_TOLERANCE = 0.001;

const log = createLogger("swap");
/** By transaction, or by order for those that wait for theirs. */
const record = createKeptRecord<StoredRef>("zuderud_eviduv_tx_swaps");
/** Payouts found since the page's start: the history asks about the next one before this one is on the disk. */
const found = new Map<string, SwapRef>();

/** A received transaction with `qusdReceived` may be the payout that an order waits for. */
export function resolveSwapRef(txHash: string, qusdReceived = 0, timestamp = 0): SwapRef | null {
  const known = found.get(txHash) ?? record.read().get(txHash);
  if (known) return toRef(known);
  if (!txHash || !(qusdReceived > 0)) return null;
  const order = findWaiting(qusdReceived, readTime(timestamp) || Date.now());
  if (!order) return null;
  const ref = toRef(order);
  found.set(txHash, ref);
  save((entries) => bindPayout(entries, txHash, ref));
  return ref;
}

/** Never fails, like `recordZavarSwap`: the payment stands without its label. */
export function recordProviderSwapRef(
  txHash: string,
  { provider, swapId, direction }: Pick<SwapRef, "provider" | "swapId" | "direction">,
): void {
  // Asked for with every answer about the order.
  if (!txHash || !swapId || record.read().get(txHash)?.swapId === swapId) return;
  const ref = { provider: provider.toLowerCase() || "exolix", swapId, direction };
  save((entries) => entries.set(txHash, { ...ref, ts: Date.now() }));
}

/** A Direct Deposit that was paid out. */
export function recordZavarSwap(deposit: SettledDeposit): void {
  const { orderId: swapId, settlementHash, fromText, toText, toAmount } = deposit;
  if (!swapId) return;
  const ref: SwapRef = { provider: "zavar", swapId, direction: "in", fromText, toText };
  const known = [...record.read()].find(([, entry]) => entry.swapId === swapId)?.[0];
  if (settlementHash) {
    if (known === settlementHash) return;
    // It may have been taken for another receipt.
    for (const [hash, guess] of found) if (guess.swapId === swapId) found.delete(hash);
    save((entries) => bindPayout(entries, settlementHash, ref));
  } else if (!known && toAmount > 0) {
    // Only the first time is near that of the payout.
    save((entries) => entries.set(WAITING + swapId, { ...ref, toAmount, ts: Date.now() }));
  }
}

function findWaiting(amount: number, time: number): StoredRef | undefined {
  const taken = new Set([...found.values()].map(({ swapId }) => swapId));
  return [...record.read().values()].find(({ swapId = "", toAmount, ts = 0 }) => {
    if (!toAmount || taken.has(swapId)) return false;
    const tolerance = Math.max(MATCH_ABS_TOLERANCE, toAmount * MATCH_REL_TOLERANCE);
    return Math.abs(amount - toAmount) <= tolerance && Math.abs(time - ts) <= MATCH_TIME_WINDOW_MS;
  });
}

/** An order has one payout. */
function bindPayout(entries: Map<string, StoredRef>, txHash: string, ref: SwapRef): void {
  for (const [key, { swapId }] of entries) if (swapId === ref.swapId) entries.delete(key);
  entries.set(txHash, { ...ref, ts: Date.now() });
}

function save(edit: (entries: Map<string, StoredRef>) => void): void {
  const change = record.change((entries) => {
    edit(entries);
    const newestFirst = [...entries].sort(([, one], [, other]) => (other.ts ?? 0) - (one.ts ?? 0));
    for (const [oldest] of newestFirst.slice(MAX_ENTRIES)) entries.delete(oldest);
  });
  change.catch((error: unknown) => log.warn("a swap could not be put to its transaction:", error));
}

function toRef({ exolixId = "", ...entry }: StoredRef): SwapRef {
  const { provider, swapId, direction = "", fromText = "", toText = "" } = entry;
  return {
    provider: provider || (exolixId && "exolix"),
    swapId: swapId || exolixId,
    direction,
    fromText,
    toText,
  };
}
