// The requests of all pages to the swap providers.
import type {
  PayPreflightRequest,
  ProviderOrderRequest,
  ProviderStatusRequest,
  QuotesAnswer,
  QuotesRequest,
  SwapAnswer,
  SwapProviderEntry,
} from "../../../contract/records/swap-requests.js";
import type { PayVerdict, SwapFailure, SwapQuoteRow } from "../../../contract/records/swap.js";
import { createLogger } from "../logger.js";
import { mergeDynamicExternalAssets } from "./asset-catalogue.js";
import { quotedFigure } from "./quote-rows.js";
import type { SwapAsset } from "./swap-assets.js";
import { typedSwapReply, type TypedSwapReply } from "./typed-reply.js";

const log = createLogger("swap2");

export class SwapRequestError extends Error {
  /** 0 if there was no answer. */
  readonly status: number | null;

  constructor(failure: SwapFailure, fallback: string) {
    super(failure.error || fallback);
    this.status = failure.status ?? null;
  }
}

export interface QuotesWait {
  /**
   * Abort this as soon as the form asks for something else: no rows are passed on after that, and errors can be
   * ignored.
   */
  signal: AbortSignal;
  /** Called with the rows of whichever source answers first, while the others are still pending. */
  onFirstRows: (rows: SwapQuoteRow[]) => void;
}

let payoutAssets: Promise<readonly SwapAsset[]> | undefined;

/** The main process caches a complete list, so asking again costs nothing. */
export async function getProviders(): Promise<SwapProviderEntry[]> {
  return take(await zano.swap2Providers(), "Provider list unavailable").providers;
}

/**
 * Adds what the stablecoin's bridge pays out to the catalogue, and returns what is new there. Never rejects:
 * the catalogue then stays as it is.
 */
export function loadBridgePayoutAssets(): Promise<readonly SwapAsset[]> {
  payoutAssets ??= mergePayoutAssets().finally(() => {
    payoutAssets = undefined;
  });
  return payoutAssets;
}

export async function getQuotes(
  request: Omit<QuotesRequest, "requestId">,
  { signal, onFirstRows }: QuotesWait,
): Promise<QuotesAnswer> {
  const { side = "send" } = request;
  const requestId = crypto.randomUUID();
  const unsubscribe = zano.onSwap2FirstQuotes((first) => {
    const isWanted = first.requestId === requestId && !signal.aborted;
    if (isWanted) onFirstRows(first.quotes);
  });
  const answer = await zano.swap2Quotes({ ...request, side, requestId }).finally(unsubscribe);
  signal.throwIfAborted();

  const data = take(answer, "Quote fetch failed");
  const told = data.quotes.map(
    (row) => `${row.provider}=${row.ok ? quotedFigure(row, side) : "err"}`,
  );
  log.info(`quotes (${side}):`, told.join(" "));
  return data;
}

export async function createProviderSwap(request: ProviderOrderRequest): Promise<TypedSwapReply> {
  const reply = take(await zano.swap2Create(request), "Swap creation failed");
  return typedSwapReply(reply, request.provider);
}

export async function trackProviderSwap(request: ProviderStatusRequest): Promise<TypedSwapReply> {
  return typedSwapReply(
    take(await zano.swap2Status(request), "Swap status failed"),
    request.provider,
  );
}

/** Call this right before the wallet pays a deposit. */
export async function preflightProviderPay(request: PayPreflightRequest): Promise<PayVerdict> {
  return take(await zano.swap2PayPreflight(request), "Payout check failed");
}

async function mergePayoutAssets(): Promise<readonly SwapAsset[]> {
  try {
    const { assets } = take(await zano.swap2BridgeAssets(), "Bridge asset list unavailable");
    const merged = mergeDynamicExternalAssets(assets);
    const told = merged.map(({ ticker }) => ticker).join(" ");
    log.info("bridge payout assets merged:", told || "(none new)");
    return merged;
  } catch (error) {
    log.warn("bridge payout assets unavailable:", error);
    return [];
  }
}

function take<Data>(answer: SwapAnswer<Data>, fallback: string): Data {
  if (!answer.ok) throw new SwapRequestError(answer, fallback);
  return answer.data;
}
