// Finds the swap that a transaction on the Zano network belongs to. The chain itself only shows a payment to or
// from a provider.
import { createLogger } from "../logger.js";
import { createKeptRecord } from "../page/kept-record.js";
import { readForm, readTime } from "./read-values.js";

export interface SwapRef {
  provider: string;
  /** The provider's id for the order. */
  swapId: string;
  /** "out" for the deposit, "in" for the payout. */
  direction: "in" | "out" | "";
  /** Both sides, such as "0.001 BTC", if the deposit was made on another network. */
  fromText: string;
  toText: string;
}

export interface SettledDeposit {
  orderId: string;
  /** The hash of the payout's transaction, or "". */
  settlementHash: string;
  fromText: string;
  toText: string;
  /** The payout, in qUSD. */
  toAmount: number;
}

interface StoredRef extends Partial<SwapRef> {
  /** When it was saved, in epoch milliseconds. */
  ts?: number;
  /** Only for an order whose payout hasn't been found yet. */
  toAmount?: number;
  /** All that earlier versions saved about an order. */
  exolixId?: string;
}

/** Such as "0.001 BTC" or "$300.00 qUSD". */
const SIDE = /^(?:\$?[\d.,]+ ?)?[a-z\d]{0,12}$/i;
const MAX_ENTRIES = 1000;
/** Precedes the order's id in the key while its payout has no hash yet. */
const WAITING = "order:";
const MATCH_TIME_WINDOW_MS = 6 * 60 * 60_000;
/** How far a payout may differ from the expected amount, in qUSD or as a share of it: providers round. */
const MATCH_ABS_TOLERANCE = 0.01;
const MATCH_REL_TOLERANCE = 0.001;

const log = createLogger("swap");
/** Keyed by transaction, or by order while the payout's transaction isn't known. */
const record = createKeptRecord<StoredRef>("zuderud_eviduv_tx_swaps");
/**
 * Matched payouts that aren't on disk yet. The history looks up all its rows at once, and each order has only
 * one payout.
 */
const found = new Map<string, SwapRef>();

/** With `qusdReceived`, the transaction may turn out to be the payout that an order waits for. */
export function resolveSwapRef(txHash: string, qusdReceived = 0, timestamp = 0): SwapRef | null {
  const known = found.get(txHash) ?? toRef(record.read().get(txHash));
  if (known || !txHash || !(qusdReceived > 0)) return known;
  const ref = toRef(findWaiting(qusdReceived, readTime(timestamp) || Date.now()));
  if (!ref) return null;
  found.set(txHash, ref);
  void save((entries) => bindPayout(entries, txHash, ref)).then(() => found.delete(txHash));
  return ref;
}

/** Never throws, like `recordZavarSwap`: a payment without its label is still fine. */
export function recordProviderSwapRef(
  txHash: string,
  { provider, swapId, direction }: Pick<SwapRef, "provider" | "swapId" | "direction">,
): void {
  // This is called with every reply about the order.
  if (!txHash || !swapId || record.read().get(txHash)?.swapId === swapId) return;
  const ref = { provider: provider.toLowerCase() || "exolix", swapId, direction };
  void save((entries) => entries.set(txHash, { ...ref, ts: Date.now() }));
}

/** Records a Direct Deposit that was paid out. Resolves once the history can show it. */
export async function recordZavarSwap(deposit: SettledDeposit): Promise<void> {
  const { orderId: swapId, settlementHash, fromText, toText, toAmount } = deposit;
  if (!swapId) return;
  const ref: SwapRef = { provider: "zavar", swapId, direction: "in", fromText, toText };
  const known = [...record.read()].find(([, entry]) => isSameOrder(entry, ref))?.[0];
  if (settlementHash) {
    if (known === settlementHash) return;
    await save((entries) => bindPayout(entries, settlementHash, ref));
  } else if (!known && toAmount > 0) {
    // Only the first report comes at about the time of the payout, so its time is kept.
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

/** An order has only one payout, so an earlier match may have been another payment. */
function bindPayout(entries: Map<string, StoredRef>, txHash: string, ref: SwapRef): void {
  for (const [key, entry] of entries) if (isSameOrder(entry, ref)) entries.delete(key);
  entries.set(txHash, { ...ref, ts: Date.now() });
}

/** Two providers may use the same order id. */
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
  const id = readForm("orderId", swapId || exolixId);
  if (!id) return null;
  const [from, to] = [fromText, toText].map((text) => (SIDE.test(text) ? text : ""));
  const name = provider || (exolixId && "exolix");
  return { provider: name, swapId: id, direction, fromText: from!, toText: to! };
}
