// What the partner did with deposits. Its records have used several names for every field.
import { formatUsd } from "../../lib/amounts/dollars.js";
import { validTxHash } from "../../lib/swap/order/tx-ids.js";
import {
  isRecord,
  readForm,
  readNumber,
  readStatus,
  readText,
  readTime,
} from "../../lib/swap/read-values.js";
import { displayTickerFor } from "./assets.js";

/** "settled" once the qUSD was paid out; "refund" until the money is known to be back. */
export type DepositState = "pending" | "settled" | (typeof FAILURES)[number][1];

export interface DdSwapSummary {
  /** "" if the partner gives none. */
  id: string;
  state: DepositState;
  /** The Zano transaction that paid out the qUSD, or "" while there is none. */
  settlementHash: string;
  fromAsset: string;
  /** In whole coins, for display only; 0 if unknown. */
  fromAmount: number;
  toAmount: number;
  /** In milliseconds; 0 if unknown. */
  createdAt: number;
  updatedAt: number;
}

/** For each field, the first of these names that a record has is used. */
const NAMES = {
  id: "id swap_id swapId order_id orderId uuid reference",
  status: "status state",
  settlementHash:
    "settlement_tx_hash settlementTxHash settlement_tx settlementTx payout_tx_hash payoutTxHash " +
    "settlement_hash settlementHash zano_tx_hash tx_hash txHash",
  fromAsset:
    "from from_asset fromAsset source_asset sourceAsset input_asset asset from_currency in_asset",
  fromAmount:
    "from_amount fromAmount amount_in amountIn input_amount deposit_amount depositAmount amount in_amount",
  toAmount:
    "to_amount toAmount amount_out amountOut output_amount qusd_amount qusdAmount settled_amount " +
    "out_amount received_amount",
  createdAt: "created_at createdAt timestamp created time",
  updatedAt: "updated_at updatedAt settled_at settledAt completed_at completedAt",
};

/** The first match counts: a refund can follow a failure, and can fail itself. */
const FAILURES = [
  [/refunded/, "refunded"],
  [/fail|error|reject/, "failed"],
  [/refund/, "refund"],
  [/expire/, "expired"],
  [/cancel/, "cancelled"],
] as const;
/** Words that only look like an end, such as "unpaid", "settling" and "settlement_pending". */
const UNDER_WAY =
  /(?:un|in)(?:settl|complet|success|finish|paid|deliver)|(?:settl|complet|finish|deliver)ing|pending|await/;
const SETTLED = /settl|complet|success|finish|done|paid|deliver/;

/** Returns the swaps in the partner's record of an account. */
export function extractSwaps(account: Record<string, unknown>): DdSwapSummary[] {
  const { swaps, recent_swaps, recentSwaps } = account;
  const records = [swaps, recent_swaps, recentSwaps].find(Array.isArray) ?? [];
  return records.filter(isRecord).map(normalizeSwap);
}

/** Both sides as text: "0.001 BTC" and "$300.00 qUSD". Unknown amounts are left out. */
export function swapTexts({ fromAsset, fromAmount, toAmount }: DdSwapSummary) {
  const join = (...parts: (string | false)[]) => parts.filter(Boolean).join(" ");
  return {
    fromText: join(fromAmount !== 0 && formatCoinAmount(fromAmount), displayTickerFor(fromAsset)),
    toText: join(toAmount !== 0 && formatUsd(toAmount), "qUSD"),
  };
}

function normalizeSwap(record: Record<string, unknown>): DdSwapSummary {
  const find = (field: keyof typeof NAMES) =>
    NAMES[field]
      .split(" ")
      .map((name) => record[name])
      .find((value) => value !== undefined && value !== null && value !== "");
  return {
    id: readForm("orderId", find("id")),
    state: readState(readStatus(find("status"))),
    settlementHash: validTxHash("ZANO", find("settlementHash")),
    fromAsset: readText(find("fromAsset")),
    fromAmount: readNumber(find("fromAmount")),
    toAmount: readNumber(find("toAmount")),
    createdAt: readTime(find("createdAt")),
    updatedAt: readTime(find("updatedAt")),
  };
}

function readState(status: string): DepositState {
  const isDone = SETTLED.test(status) && !UNDER_WAY.test(status);
  const failure = FAILURES.find(([words]) => words.test(status))?.[1];
  if (failure === "refund" && isDone) return "refunded";
  return failure ?? (isDone ? "settled" : "pending");
}

function formatCoinAmount(value: number): string {
  const size = Math.abs(value);
  const maximumFractionDigits = size >= 1000 ? 2 : size >= 1 ? 4 : 8;
  return value.toLocaleString("en-US", { maximumFractionDigits });
}
