// What every page sees of a swap provider, whatever stands behind it.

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
  /** Of the amount to send. */
  min: number;
  max: number;
  etaMinutes: number | null;
  /** All that the provider takes, in percent of the amount. */
  feePct?: number;
  /** Of the user's own deposit, in ETH. */
  gasEstimateEth?: number;
  /** The swap is made by a signed deposit on this network, not by an order with an address to pay to. */
  requiresExternalWallet?: "ethereum";
  /** The provider makes no order without an address on the sending network. */
  requiresRefundAddress?: boolean;
  /** When it isn't what the pair names. */
  payoutAsset?: string;
  /** Flat, from the payout, with the asset it is in. */
  bridgeFee?: number;
  bridgeFeeAsset?: string;
}

export type SwapQuoteRow =
  | (SwapQuote & { name: string; ok: true })
  | {
      provider: string;
      name: string;
      ok: false;
      error: string;
      min: number;
      max: number;
      minReason?: string;
    };

/** The last four end an order. */
export type SwapStatus =
  | "waiting"
  | "confirming"
  | "exchanging"
  | "sending"
  | "success"
  | "refunded"
  | "expired"
  | "failed";

/** An order as its provider tells it, when it is made and whenever its state is asked for. */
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
  payoutHash: string;
  explorerUrl: string;
  bridgeFee?: number;
  bridgeFeeAsset?: string;
  /** How the order ended, for the user; to be told to support with the reference. */
  failureMessage?: string;
  supportRef?: string;
  /** For a QR code, with the amount. */
  depositUri?: string;
  /** For senders that can't pay the first one. */
  depositAltAddress?: string;
  depositNotice?: string;
  /** When the provider stops waiting for the deposit: a date, or a time in seconds or milliseconds. */
  expiresAt?: string | number;
  /** The provider's own record, for diagnostics only. */
  raw: object | null;
}

/** A failure whose caller tells cases apart by more than its message. */
export interface SwapFailure {
  ok: false;
  error: string;
  /** Of the HTTP answer; 0 when there was none. */
  status?: number | null;
  code?: string | null;
  payload?: unknown;
}

/** The last word on a payout before its deposit is paid. */
export interface PayVerdict {
  ok: boolean;
  /** Of the amount to send. */
  min?: number;
  max?: number;
  message?: string;
  /** The same order may be good in a moment. */
  retryable?: boolean;
  /** The provider couldn't price the payout, so asking again may help. */
  unpriced?: boolean;
  /** What is expected to land, and the flat fee that is taken from it. */
  estimatedOutput?: number;
  bridgeFee?: number;
}

/** What qUSD can be paid out as. */
export interface PayoutAsset {
  coin: string;
  network: string;
  /** As the provider spells it. */
  ticker: string;
  name: string;
  decimals: number;
  /** Of the token's contract. */
  address: string;
  networkLabel: string;
}
