// The pages' requests to the swap providers, and the answers.
import type {
  PayoutAsset,
  SwapFailure,
  SwapPair,
  SwapQuoteRow,
  SwapRateType,
  SwapSide,
} from "./swap.js";

/** Failures are returned, not thrown, because an error loses its payload on the way to a page. */
export type SwapAnswer<Data> = { ok: true; data: Data } | SwapFailure;

export interface SwapProviderEntry {
  id: string;
  name: string;
  url: string;
}

/** A payout asset with its logo as a data URL, or "" without one. */
export type BridgeAsset = PayoutAsset & { icon: string };

export interface QuotesRequest extends SwapPair {
  /** Decimal text. The amount to send, or to receive. */
  amount: string;
  side?: SwapSide;
  /** Without it, each provider uses its own. */
  rateType?: SwapRateType;
  /** How the page can sign a deposit on Ethereum. Without it, the swaps that need one aren't offered. */
  bridgeSigning?: "walletconnect" | "native";
  /** Requests `FirstQuotes`, too. */
  requestId?: string;
}

export interface QuotesAnswer {
  quotes: SwapQuoteRow[];
  /** Whether the exchanges' offers are missing because the exchanges failed to answer. */
  areExchangesSilent?: boolean;
}

/** The quotes so far for a request that is still waiting for its answer. */
export interface FirstQuotes extends QuotesAnswer {
  requestId: string;
}

export interface ProviderOrderRequest extends SwapPair {
  provider: string;
  /** Decimal text. The amount to send, or to receive. */
  amount: string;
  side?: SwapSide;
  withdrawalAddress: string;
  /** The memo or tag of the address. */
  withdrawalExtraId?: string;
  refundAddress?: string;
  refundExtraId?: string;
  rateType?: SwapRateType;
}

export interface ProviderStatusRequest {
  provider: string;
  id: string;
  /** The transaction of the deposit that this wallet sent. Some providers must be told. */
  depositHash?: string;
}

export interface PayPreflightRequest extends SwapPair {
  provider: string;
  amount: string;
}

/** One exchange's own rate, without the other providers. */
export interface ExolixEstimateRequest extends Pick<SwapPair, "coinFrom" | "networkFrom"> {
  amount: string;
  /** ZANO by default. */
  coinTo?: string;
  networkTo?: string;
  rateType?: SwapRateType;
}

export type ExolixOrderRequest = Omit<ProviderOrderRequest, "provider" | "side">;

/** A coin on one of its networks. */
export interface ExchangeCurrencyRow {
  ticker: string;
  coinName: string;
  network: string;
  networkName: string;
  networkShortName: string;
  coinIcon: string | null;
  networkIcon: string | null;
  isDefault: boolean;
  memoNeeded: boolean;
  addressRegex: string | null;
  blockExplorer: string | null;
}

export interface ExchangeCurrencies {
  rows: ExchangeCurrencyRow[];
  /** When they were fetched, in epoch milliseconds. */
  ts: number;
  fromCache: boolean;
}

export type CoinIconAnswer =
  | { ok: true; dataUrl: string; source: "cache" | "cdn" | "stale-cache" | "bundled" }
  | { ok: false; error: string };
