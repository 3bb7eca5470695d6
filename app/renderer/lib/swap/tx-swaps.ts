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
/** Payouts that are not on the disk yet: the history asks about all its rows at once. */
const found = new Map<string, SwapRef>();

/** A received transaction with `qusdReceived` may be the payout that an order waits for. */
export function resolveSwapRef(txHash: string, qusdReceived = 0, timestamp = 0): SwapRef | null {
  const known = found.get(txHash) ?? toRef(record.read().get(txHash));
  if (known || !txHash || !(qusdReceived > 0)) return known;
  const ref = toRef(findWaiting(qusdReceived, readTime(timestamp) || Date.now()));
  if (!ref) return null;
  found.set(txHash, ref);
  void save((entries) => bindPayout(entries, txHash, ref)).then(() => found.delete(txHash));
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
  void save((entries) => entries.set(txHash, { ...ref, ts: Date.now() }));
}

/** A Direct Deposit that was paid out. Answers once the history can show it. */
export async function recordZavarSwap(deposit: SettledDeposit): Promise<void> {
  const { orderId: swapId, settlementHash, fromText, toText, toAmount } = deposit;
  if (!swapId) return;
  const ref: SwapRef = { provider: "zavar", swapId, direction: "in", fromText, toText };
  const known = [...record.read()].find(([, entry]) => isSameOrder(entry, ref))?.[0];
  if (settlementHash) {
    if (known === settlementHash) return;
    await save((entries) => bindPayout(entries, settlementHash, ref));
  } else if (!known && toAmount > 0) {
    // Only the first time is near that of the payout.
    await save((entries) => entries.set(WAITING + swapId, { ...ref, toAmount, ts: Date.now() }));
  }
}

function findWaiting(amount: number, time: number): StoredRef | undefined {
  const taken = [...found.values()];
  return [...record.read().values()].find((entry) => {
    const { toAmount, ts = 0 } = entry;
    if (!toAmount || taken.some((ref) => isSameOrder(entry, ref))) return false;
    const tolerance = Math.max(MATCH_ABS_TOLERANCE, toAmount * MATCH_REL_TOLERANCE);
    return Math.abs(amount - toAmount) <= tolerance && Math.abs(time - ts) <= MATCH_TIME_WINDOW_MS;
  });
}

/** An order has one payout: what was found before may have been another payment. */
function bindPayout(entries: Map<string, StoredRef>, txHash: string, ref: SwapRef): void {
  for (const [key, entry] of entries) if (isSameOrder(entry, ref)) entries.delete(key);
  entries.set(txHash, { ...ref, ts: Date.now() });
}

/** Two providers may have orders with the same id. */
function isSameOrder(one: StoredRef, other: StoredRef): boolean {
  return one.swapId === other.swapId && one.provider === other.provider;
}

function save(edit: (entries: Map<string, StoredRef>) => void): Promise<void> {
  const change = record.change((entries) => {
    edit(entries);
    const newestFirst = [...entries].sort(([, one], [, other]) => (other.ts ?? 0) - (one.ts ?? 0));
    for (const [oldest] of newestFirst.slice(MAX_ENTRIES)) entries.delete(oldest);
  });
  return change.catch((error: unknown) =>
    log.warn("a swap could not be put to its transaction:", error),
  );
}

/** Null for an entry without an order. */
function toRef({ exolixId = "", ...entry }: StoredRef = {}): SwapRef | null {
  const { provider, swapId, direction = "", fromText = "", toText = "" } = entry;
  const id = swapId || exolixId;
  if (!id) return null;
  return { provider: provider || (exolixId && "exolix"), swapId: id, direction, fromText, toText };
}
