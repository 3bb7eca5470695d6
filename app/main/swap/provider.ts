// A swap provider that the application contacts directly, without the operator's proxy.
import type {
  PayoutAsset,
  PayVerdict,
  SwapOrderReply,
  SwapPair,
  SwapQuote,
  SwapRateType,
  SwapSide,
} from "../../contract/records/swap.js";

export interface SwapProvider {
  /** Identifies the provider in quote rows, orders and provider lists. */
  id: string;
  name: string;
  url: string;
  supportsPair(pair: SwapPair): Promise<boolean>;
  /** Rejects with a `ProviderError`. */
  quote(request: QuoteRequest): Promise<SwapQuote>;
  create(request: CreateRequest): Promise<SwapOrderReply>;
  /** The last check before a deposit is paid. Never rejects: an error along the way isn't a verdict. */
  payPreflight(request: SwapPair & { amount: number }): Promise<PayVerdict>;
  /** `ownDeposit` is the payment that the asking wallet made for the order, or "". */
  status(id: string, ownDeposit: string): Promise<SwapOrderReply>;
  payoutAssets(): Promise<(PayoutAsset & { logo: string })[]>;
  /**
   * Returns the logo at a path of the provider's site as a data URL, or "" if there is none. Caches it in the
   * folder.
   */
  logoDataUrl(path: string, cacheFolder: string): Promise<string>;
}

export interface QuoteRequest extends SwapPair {
  /** In units of the coin to send or to receive, depending on `side`. */
  amount: number;
  side: SwapSide;
  rateType?: SwapRateType;
  /** How the page can sign a deposit on Ethereum: "walletconnect", "native", or "" if it can't. */
  bridgeSigning: string;
}

export interface CreateRequest extends SwapPair {
  amount: number;
  side: SwapSide;
  withdrawalAddress: string;
}

/** A refusal, worded for the user. */
export class ProviderError extends Error {
  override name = "ProviderError";

  constructor(
    message: string,
    /** The status of the provider's HTTP answer, or the closest equivalent; 0 if there is none. */
    readonly status = 0,
    /** The bounds or the code by which callers tell cases apart, or the provider's answer. */
    readonly payload: unknown = null,
  ) {
    super(message);
  }
}

let bridge: SwapProvider | null = null;

/** Adds the stablecoin's bridge to the exchanges of the proxy. */
export function registerBridge(provider: SwapProvider): void {
  bridge = provider;
}

/** Null until the bridge's module has loaded. */
export function registeredBridge(): SwapProvider | null {
  return bridge;
}
