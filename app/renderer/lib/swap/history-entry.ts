// A row of a page's swap history.
import type { SwapOrder } from "./order/order.js";
import { cleanSwapOrder } from "./order/saved-order.js";
import { ownTxId } from "./order/tx-ids.js";
import { isRecord, readMemo, readNumber, readStatus } from "./read-values.js";

/** A text that isn't known is "". */
export interface SwapHistoryEntry {
  id: string;
  /** "native" for a swap within Zano, "cross" for an order at a provider. */
  kind: string;
  provider: string;
  /** An amount with its asset, as the page names it. */
  fromText: string;
  /** The asset alone while no amount is known. */
  toText: string;
  /** In lower case. */
  status: string;
  /** Of the native swap, or of the deposit that this wallet sent; may be a placeholder like "(unknown)". */
  txId: string;
  /** Of a "cross" entry. */
  orderId: string;
  explorerUrl: string;
  /** The provider's page on the order. */
  trackingUrl: string;
  /** The whole order of a "cross" entry. */
  envelope: SwapOrder | null;
  /** When it was made and last changed, in epoch milliseconds. */
  ts: number;
  updatedAt: number;
}

const TERMINAL_STATUSES = ["success", "failed", "refunded", "expired"];

export function isTerminalSwapStatus(status: string): boolean {
  return TERMINAL_STATUSES.includes(status.toLowerCase());
}

/** `ref` is a native swap's transaction, or the id of an order. */
export function swapHistoryEntryId(kind: "native" | "cross", ref: string): string {
  return `${kind}:${ref}`;
}

/** Null for what is no entry at all. */
export function cleanHistoryEntry(value: unknown): SwapHistoryEntry | null {
  if (!isRecord(value) || !value.id || typeof value.id !== "string") return null;
  const placeholder = text(value.txId).startsWith("(") ? text(value.txId) : "";
  return {
    ...value,
    id: value.id,
    kind: text(value.kind),
    provider: text(value.provider),
    fromText: text(value.fromText),
    toText: text(value.toText),
    status: readStatus(value.status) || "waiting",
    txId: ownTxId(value.txId) || placeholder,
    orderId: readMemo(value.orderId),
    explorerUrl: text(value.explorerUrl),
    trackingUrl: text(value.trackingUrl),
    envelope: cleanSwapOrder(value.envelope),
    ts: readNumber(value.ts),
    updatedAt: readNumber(value.updatedAt),
  };
}

const text = (value: unknown) => (typeof value === "string" ? value : "");
