import { NATIVE_PROVIDER_ID } from "../../../contract/native-provider.js";
import type { QuotesAnswer, QuotesRequest } from "../../../contract/records/swap-requests.js";
import type {
  SwapFailure,
  SwapPair,
  SwapQuoteRow,
  SwapRateType,
} from "../../../contract/records/swap.js";
import { getProxyBase } from "../../proxy-base.js";
import { readPair } from "../pair.js";
import { ProviderError } from "../provider.js";
import { asRecord, asText, asWords, num } from "../read-values.js";
import { describeRefusal, readLimit, readRefusal } from "../refusals.js";
import { openBridge, requireList, swap2Fetch } from "./sources.js";

/** An exchange that sends a long error page mustn't cost the user all other quotes. */
const MAX_QUOTES_BYTES = 5_000_000;
/** The statuses with which the proxy refuses a pair or an amount. */
const REFUSED = [400, 404, 422];

/**
 * The bridge's row comes first. Without a useful one, an error of the proxy is thrown. `tellFirst` gets the
 * rows of whichever source answers first, if they contain an offer.
 */
export async function fetchQuotes(
  request: QuotesRequest,
  tellFirst: (rows: SwapQuoteRow[]) => void,
): Promise<QuotesAnswer> {
  const pair = readPair(request);
  const amount = String(request.amount || "");
  if (!pair || !amount) throw new Error("Missing required fields for swap quotes");

  const wish = { ...request, amount, rateType: readRateType(request.rateType) };
  const fromBridge = quoteBridge(pair, wish);
  const fromProxy = quoteExchanges(pair, wish);
  const rowsFromProxy = fromProxy.then(
    ({ quotes }) => quotes,
    () => [],
  );
  const first = await Promise.race([fromBridge, rowsFromProxy]);
  if (first.some(({ ok }) => ok)) tellFirst(first);

  const own = await fromBridge;
  if (own.length === 0) return fromProxy;
  const answer = await fromProxy.catch((error: unknown) => {
    // On its own, such a row would claim that no provider supports the pair.
    if (own.every(saysNothing)) throw error;
    const isSilent = getProxyBase() !== "" && !isRefusal(error);
    return {
      ...{ pair, amount: Number(amount), quotes: [] },
      ...(isSilent && { areExchangesSilent: true }),
    };
  });
  return { ...answer, quotes: [...own, ...answer.quotes] };
}

/** A refusal is an answer. An error page with the same status comes from something in between. */
function isRefusal(error: unknown): boolean {
  const { status, payload } = error as Partial<SwapFailure>;
  return REFUSED.includes(status ?? 0) && Boolean(payload);
}

/** Whether a row contains neither an offer nor the amount that would get one. */
const saysNothing = (row: SwapQuoteRow) => !row.ok && !row.min && !row.max && !row.minReason;

/** Returns no row for a pair that the bridge doesn't support. Never rejects. */
async function quoteBridge(
  pair: SwapPair,
  { amount, side, rateType, bridgeSigning }: QuotesRequest,
): Promise<SwapQuoteRow[]> {
  const bridge = openBridge();
  const isCarried = await bridge?.supportsPair(pair).catch(() => false);
  if (!bridge || !isCarried) return [];

  const { id: provider, name } = bridge;
  try {
    const quote = await bridge.quote({
      ...pair,
      amount: Number(amount),
      side: side === "receive" ? "receive" : "send",
      rateType,
      bridgeSigning: bridgeSigning ?? "",
    });
    return [{ ...quote, name, ok: true }];
  } catch (error) {
    console.info("[bridge] no quote:", (error as Error).message);
    // Any other error is about the connection, and may contain what a stranger wrote.
    const { message, payload } =
      error instanceof ProviderError ? error : { message: describeRefusal("busy"), payload: null };
    const { min, max, minReason } = asRecord(payload);
    const reason = asText(minReason);
    const bounds = { min: num(min), max: num(max), ...(reason && { minReason: reason }) };
    return [
      { provider, name, ok: false, refusal: readRefusal(message), error: message, ...bounds },
    ];
  }
}

async function quoteExchanges(
  pair: SwapPair,
  { amount, side, rateType }: QuotesRequest,
): Promise<QuotesAnswer> {
  const answer = await swap2Fetch("/swap/quotes", {
    query: { ...pair, amount, side: side === "receive" ? "receive" : undefined, rateType },
    maxBytes: MAX_QUOTES_BYTES,
  });
  const rows = requireList(answer.quotes, "Quote fetch failed");
  return { ...answer, quotes: rows.flatMap((row) => readRow(row, rateType)) };
}

/**
 * An exchange may send anything, and pages calculate with these figures. Only the bridge itself may send rows
 * in its name.
 */
function readRow(value: unknown, askedRateType: SwapRateType = "fixed"): SwapQuoteRow[] {
  const row = asRecord(value);
  const provider = asText(row.provider);
  if (!provider || provider === NATIVE_PROVIDER_ID) return [];
  const own = { provider, name: asText(row.name), min: num(row.min), max: num(row.max) };
  if (row.ok !== true) return [{ ...own, ok: false, ...readFailure(asWords(row.error), own) }];
  return [
    {
      ...own,
      ok: true,
      amountFrom: num(row.amountFrom),
      amountTo: num(row.amountTo),
      rate: num(row.rate),
      rateType: readRateType(row.rateType) ?? askedRateType,
      etaMinutes: num(row.etaMinutes) || null,
      feePct: num(row.feePct),
      requiresRefundAddress: Boolean(row.requiresRefundAddress),
    },
  ];
}

function readFailure(
  words: string,
  { provider, min, max }: Pick<SwapQuoteRow, "provider" | "min" | "max">,
) {
  console.info(`[exolix] no quote from ${provider}:`, JSON.stringify(words));
  const refusal = readRefusal(words);
  return {
    refusal,
    error: describeRefusal(refusal),
    min: min || readLimit(words, "min"),
    max: max || readLimit(words, "max"),
  };
}

function readRateType(value: unknown): SwapRateType | undefined {
  return value === "fixed" || value === "float" ? value : undefined;
}
