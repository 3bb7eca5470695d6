// What a swap provider does that the application reaches itself, without the operator's proxy.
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
  /** In quote rows, orders and provider lists. */
  id: string;
  name: string;
  url: string;
  supportsPair(pair: SwapPair): Promise<boolean>;
  /** Fails with a `ProviderError`. */
  quote(request: QuoteRequest): Promise<SwapQuote>;
  create(request: CreateRequest): Promise<SwapOrderReply>;
  /** The last check before a deposit is paid. Never fails: a fault on the way isn't a verdict. */
  payPreflight(request: SwapPair & { amount: number }): Promise<PayVerdict>;
  /** `ownDeposit` is the payment that the asking wallet made for the order, or "". */
  status(id: string, ownDeposit: string): Promise<SwapOrderReply>;
  payoutAssets(): Promise<(PayoutAsset & { logo: string })[]>;
  /** The logo at a path of the provider's site as a data URL, kept in the folder; "" when it can't be had. */
  logoDataUrl(path: string, cacheFolder: string): Promise<string>;
}

export interface QuoteRequest extends SwapPair {
  /** Of the coin to send, or of the one to receive. */
  amount: number;
  side: SwapSide;
  rateType?: SwapRateType;
  /** How the asking page can sign a deposit on Ethereum: "walletconnect", "native", or "" for not at all. */
  bridgeSigning: string;
}

export interface CreateRequest extends SwapPair {
  amount: number;
  side: SwapSide;
  withdrawalAddress: string;
}

/** A refusal in a sentence for the user. */
export class ProviderError extends Error {
  override name = "ProviderError";

  constructor(
    message: string,
    /** Of the provider's HTTP answer, or what it would have been; 0 when there is none. */
    readonly status = 0,
    /** The bounds or the code that callers tell cases apart by, or the provider's answer. */
    readonly payload: unknown = null,
  ) {
    super(message);
  }
}

let bridge: SwapProvider | null = null;

/** The stablecoin bridge takes its place beside the proxy's exchanges. */
export function registerBridge(provider: SwapProvider): void {
  bridge = provider;
}

/** Null until the bridge's module has loaded. */
export function registeredBridge(): SwapProvider | null {
  return bridge;
}
