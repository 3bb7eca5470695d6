// What the pages ask of the swap providers, and what they get.
import type {
  PayoutAsset,
  SwapFailure,
  SwapPair,
  SwapQuoteRow,
  SwapRateType,
  SwapSide,
} from "./swap.js";

/** Failures come as answers, because an error on its way to a page keeps nothing but its message. */
export type SwapAnswer<Data> = { ok: true; data: Data } | SwapFailure;

export interface SwapProviderEntry {
  id: string;
  name: string;
  url: string;
}

/** With the logo as a data URL, "" where there is none. */
export type BridgeAsset = PayoutAsset & { icon: string };

export interface QuotesRequest extends SwapPair {
  /** Decimal text. To send, or to receive. */
  amount: string;
  side?: SwapSide;
  /** Left out, each provider keeps its own. */
  rateType?: SwapRateType;
  /** How the page can sign a deposit on Ethereum. Without it, the swaps that need one aren't offered. */
  bridgeSigning?: "walletconnect" | "native";
  /** Asks for `FirstQuotes`, too. */
  requestId?: string;
}

export interface QuotesAnswer {
  quotes: SwapQuoteRow[];
}

/** Of a request whose answer is still waited for. */
export interface FirstQuotes extends QuotesAnswer {
  requestId: string;
}

export interface ProviderOrderRequest extends SwapPair {
  provider: string;
  /** Decimal text. To send, or to receive. */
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
  /** Of the deposit that this wallet sent. Some providers must be told. */
  depositHash?: string;
}

export interface PayPreflightRequest extends SwapPair {
  provider: string;
  amount: string;
}

/** One exchange's own rate, without the other providers. */
export interface ExolixEstimateRequest extends Pick<SwapPair, "coinFrom" | "networkFrom"> {
  amount: string;
  /** ZANO where nothing else is named. */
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
