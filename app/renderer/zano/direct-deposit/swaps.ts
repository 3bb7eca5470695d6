// What the partner made of deposits. Its records have had several names for everything.
import { formatUsd } from "../../lib/amounts/dollars.js";
import { isRecord, readNumber, readTime, showText } from "../../lib/swap/read-values.js";
import { displayTickerFor } from "./assets.js";

/** "settled" once the qUSD was paid out; "refund" until the money is known to be back. */
export type DepositState = "pending" | "settled" | (typeof FAILURES)[number][1];

export interface DdSwapSummary {
  /** "" when the partner names none. */
  id: string;
  state: DepositState;
  /** The Zano transaction that paid it, "" while there is none. */
  settlementHash: string;
  fromAsset: string;
  /** In units of their coins, and only to be shown; 0 while they aren't known. */
  fromAmount: number;
  toAmount: number;
  /** In milliseconds, 0 when they aren't known. */
  createdAt: number;
  updatedAt: number;
}

/** In each field the first name that a record has counts. */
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

/** The first that fits counts: a refund can follow a failure, and fail itself. */
const FAILURES = [
  [/refunded/, "refunded"],
  [/fail|error|reject/, "failed"],
  [/refund/, "refund"],
  [/expire/, "expired"],
  [/cancel/, "cancelled"],
] as const;
/** Words that only look like an end, as "unpaid", "settling" and "settlement_pending". */
const UNDER_WAY =
  /(?:un|in)(?:settl|complet|success|finish|paid|deliver)|(?:settl|complet|finish|deliver)ing|pending|await/;
const SETTLED = /settl|complet|success|finish|done|paid|deliver/;

/** Those that the partner's record of an account names. */
export function extractSwaps(account: Record<string, unknown>): DdSwapSummary[] {
  const { swaps, recent_swaps, recentSwaps } = account;
  const records = [swaps, recent_swaps, recentSwaps].find(Array.isArray) ?? [];
  return records.filter(isRecord).map(normalizeSwap);
}

/** Both sides in words: "0.001 BTC" and "$300.00 qUSD". An amount that isn't known is left out. */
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
  const status = showText(find("status")).toLowerCase();
  return {
    id: showText(find("id")),
    state: readState(status),
    settlementHash: showText(find("settlementHash")),
    fromAsset: showText(find("fromAsset")),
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
