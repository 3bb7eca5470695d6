// A row of a page's swap history.
import { formatSwapAmount } from "./amounts.js";
import type { SwapOrder } from "./order/order.js";
import { nameOrder } from "./order/payment-state.js";
import { cleanSwapOrder } from "./order/saved-order.js";
import { ownTxId } from "./order/tx-ids.js";
import { isRecord, readMemo, readNumber, readStatus } from "./read-values.js";

/** Unknown texts are "". */
export interface SwapHistoryEntry {
  id: string;
  /** "native" for a swap within Zano, "cross" for an order at a provider. */
  kind: string;
  provider: string;
  /** The wallet that the swap was made in. */
  walletFile: string;
  /** An amount with its asset, as the page names it. */
  fromText: string;
  /** Only the asset while no amount is known. */
  toText: string;
  /** In lower case. */
  status: string;
  /**
   * The transaction of the native swap, or of the deposit that this wallet sent; may be a placeholder like
   * "(unknown)".
   */
  txId: string;
  /** Only for a "cross" entry. */
  orderId: string;
  explorerUrl: string;
  /** The whole order of a "cross" entry. */
  envelope: SwapOrder | null;
  /** When the swap was made and last changed, in epoch milliseconds. */
  ts: number;
  updatedAt: number;
}

/** The status of a native swap that was handed to the wallet program, but whose reply was lost. */
export const UNKNOWN_STATUS = "unknown";

/** `ref` is the id of an order, or any name for a native swap. */
export function swapHistoryEntryId(kind: "native" | "cross", ref: string): string {
  return `${kind}:${ref}`;
}

/** The fields of an order's row. */
export function describeOrder(order: SwapOrder): Partial<SwapHistoryEntry> {
  const receiveTicker = order.receiveTicker || order.coinTo || "";
  const { amountTo = 0 } = order.envelope;
  return {
    provider: nameOrder(order).provider,
    fromText: `${formatSwapAmount(order.amount)} ${order.sendTicker || order.coinFrom || ""}`,
    toText: amountTo > 0 ? `${formatSwapAmount(amountTo)} ${receiveTicker}` : receiveTicker,
    status: order.status,
    txId: order.payTxId ?? "",
    ...(order.startedAt && { ts: order.startedAt }),
  };
}

/** Null if the value isn't an entry. */
export function cleanHistoryEntry(value: unknown): SwapHistoryEntry | null {
  if (!isRecord(value) || !value.id || typeof value.id !== "string") return null;
  const envelope = cleanSwapOrder(value.envelope);
  const placeholder = text(value.txId).startsWith("(") ? text(value.txId) : "";
  return {
    ...value,
    id: value.id,
    kind: text(value.kind),
    provider: text(value.provider),
    walletFile: text(value.walletFile) || (envelope?.walletFile ?? ""),
    fromText: text(value.fromText),
    toText: text(value.toText),
    status: readStatus(value.status) || "waiting",
    txId: ownTxId(value.txId) || placeholder,
    orderId: readMemo(value.orderId),
    explorerUrl: text(value.explorerUrl),
    envelope,
    ts: readNumber(value.ts),
    updatedAt: readNumber(value.updatedAt),
  };
}

const text = (value: unknown) => (typeof value === "string" ? value : "");
