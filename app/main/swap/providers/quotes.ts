import { NATIVE_PROVIDER_ID } from "../../../bridge/native-provider.js";
import type { QuotesAnswer, QuotesRequest } from "../../../bridge/records/swap-requests.js";
import type { SwapPair, SwapQuoteRow, SwapRateType } from "../../../bridge/records/swap.js";
import { readPair } from "../pair.js";
import type { SwapProvider } from "../provider.js";
import { openBridge, swap2Fetch } from "./sources.js";

/** The bridge's row comes first. Without it the proxy's failure is the answer. */
export async function fetchQuotes(request: QuotesRequest): Promise<QuotesAnswer> {
  const pair = readPair(request);
  const amount = String(request.amount || "");
  if (!pair || !amount) throw new Error("Missing required fields for swap quotes");

  const bridge = await findCarrier(pair);
  const rateType = readRateType(request.rateType);
  const fromProxy = swap2Fetch("/swap/quotes", {
    query: { ...pair, amount, side: request.side === "receive" ? "receive" : undefined, rateType },
  });
  if (!bridge) {
    const answer = await fromProxy;
    return { ...answer, quotes: readRows(answer.quotes) };
  }

  const [row, answer] = await Promise.all([
    quoteBridge(bridge, pair, { ...request, rateType }),
    fromProxy.catch(() => ({ pair, amount: Number(amount), quotes: [] })),
  ]);
  const others = readRows(answer.quotes).filter(({ provider }) => provider !== NATIVE_PROVIDER_ID);
  return { ...answer, quotes: [row, ...others] };
}

/** The bridge, when it carries the pair. */
async function findCarrier(pair: SwapPair): Promise<SwapProvider | null> {
  const bridge = openBridge();
  const isCarried = await bridge?.supportsPair(pair).catch(() => false);
  return isCarried ? bridge : null;
}

async function quoteBridge(
  bridge: SwapProvider,
  pair: SwapPair,
  { amount, side, rateType, bridgeSigning }: QuotesRequest,
): Promise<SwapQuoteRow> {
  const { id: provider, name } = bridge;
  try {
    const quote = await bridge.quote({
      ...pair,
      amount: Number(amount),
      side: side === "receive" ? "receive" : "send",
      rateType,
      bridgeSigning: bridgeSigning ?? "",
    });
    return { ...quote, name, ok: true };
  } catch (error) {
    const { message, payload } = error as Error & { payload?: unknown };
    const { min, max, minReason } = Object(payload) as Record<string, unknown>;
    const reason = typeof minReason === "string" ? minReason.trim() : "";
    return {
      provider,
      name,
      ok: false,
      error: message,
      min: Number(min) || 0,
      max: Number(max) || 0,
      ...(reason && { minReason: reason }),
    };
  }
}

function readRateType(value: unknown): SwapRateType | undefined {
  return value === "fixed" || value === "float" ? value : undefined;
}

function readRows(value: unknown): SwapQuoteRow[] {
  return Array.isArray(value) ? (value as SwapQuoteRow[]).filter((row) => row !== null) : [];
}
