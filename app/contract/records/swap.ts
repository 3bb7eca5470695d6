// What the pages see of every swap provider, whatever service is behind it.

/** Upper-case codes; qUSD is "QUSD" on "ZANO". */
export interface SwapPair {
  coinFrom: string;
  networkFrom: string;
  coinTo: string;
  networkTo: string;
}

/** Which amount the user has entered: the one to send, or the one to receive. */
export type SwapSide = "send" | "receive";

export type SwapRateType = "fixed" | "float";

/** One row of the quote list. Amounts are in units of their coin, 0 where a bound isn't stated. */
export interface SwapQuote {
  provider: string;
  amountFrom: number;
  amountTo: number;
  rate: number;
  rateType: SwapRateType;
  /** The limits for the amount to send. */
  min: number;
  max: number;
  etaMinutes: number | null;
  /** Everything that the provider charges, in percent of the amount. */
  feePct?: number;
  /** The gas cost of the user's own deposit, in ETH. */
  gasEstimateEth?: number;
  /** The swap is made by a signed deposit on this network, not by an order with an address to pay to. */
  requiresExternalWallet?: "ethereum";
  /** The provider makes no order without an address on the sending network. */
  requiresRefundAddress?: boolean;
  /** The asset that is paid out, if it isn't the one that the pair names. */
  payoutAsset?: string;
  /** A flat fee from the payout, and the asset that it is in. */
  bridgeFee?: number;
  bridgeFeeAsset?: string;
}

/** Why a provider refuses a swap, as far as the wallet can tell. "low" and "high" are also about the amount. */
export type SwapRefusal =
  "pair" | "amount" | "low" | "high" | "address" | "expired" | "busy" | "unknown";

export type SwapQuoteRow =
  | (SwapQuote & { name: string; ok: true })
  | {
      provider: string;
      name: string;
      ok: false;
      refusal: SwapRefusal;
      /** The refusal in the wallet's own words. */
      error: string;
      min: number;
      max: number;
      minReason?: string;
    };

/** The last four end an order. The swap service translates each exchange's own words into these. */
export type SwapStatus =
  | "waiting"
  | "confirming"
  | "exchanging"
  | "sending"
  | "success"
  | "refunded"
  | "expired"
  | "failed";

/** An order as its provider describes it, when it is made and whenever its status is requested. */
export interface SwapOrderReply {
  provider: string;
  id: string;
  status: SwapStatus;
  depositAddress: string;
  /** A memo or tag that the deposit must carry. */
  depositExtraId: string;
  amount: number;
  /** 0 while it isn't known. */
  amountTo: number;
  payoutAddress: string;
  payoutAsset?: string;
  depositHash: string;
  /**
   * Only for a signed deposit to the bridge: whether a block holds another transaction in its place. Missing while that
   * isn't known.
   */
  isDepositReplaced?: boolean;
  payoutHash: string;
  explorerUrl: string;
  bridgeFee?: number;
  bridgeFeeAsset?: string;
  /** How the order ended, for the user, and the reference to give to support. */
  failureMessage?: string;
  supportRef?: string;
  /** The content of the QR code, with the amount. */
  depositUri?: string;
  /** The address for senders that can't pay to the first one. */
  depositAltAddress?: string;
  depositNotice?: string;
  /** When the provider stops waiting for the deposit: a date, or a time in seconds or milliseconds. */
  expiresAt?: string | number;
  /** The provider's own record, for diagnostics only. */
  raw: object | null;
}

/** A failure for callers that need more than its message to tell cases apart. */
export interface SwapFailure {
  ok: false;
  error: string;
  /** The HTTP status of the answer; 0 when there was none. */
  status?: number | null;
  code?: string | null;
  payload?: unknown;
}

/** The final check of a payout before its deposit is paid. */
export type PayVerdict =
  /** With the payout at the current price, if the provider has told it. */
  | { ok: true; estimatedOutput?: number }
  /** `retryable` if the same swap may be accepted later. */
  | { ok: false; message: string; retryable?: boolean };

/** What qUSD can be paid out as. */
export interface PayoutAsset {
  coin: string;
  network: string;
  /** As the provider spells it. */
  ticker: string;
  name: string;
  decimals: number;
  /** The address of the token's contract. */
  address: string;
  networkLabel: string;
}
