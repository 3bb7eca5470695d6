// A cross-chain swap order as a page keeps it: what the user asked for, the deposit that the provider wants,
// how far the provider has got, and what this wallet did about paying.
import type { SwapRateType } from "../../../../contract/records/swap.js";
import type { TypedSwapReply } from "../typed-reply.js";

/** How long an order may wait for a deposit, and the oldest that the wallet still pays. */
export const UNPAID_ORDER_MAX_AGE_MS = 24 * 60 * 60 * 1000;

/** A page may put further fields on an order; they are saved with it. Times are in milliseconds. */
export interface SwapOrder {
  /** The provider's order id; null while the deposit of a bridge order has none. */
  txId?: string | null;
  provider?: string;
  /** Of the wallet that the order was made in. No other one pays its deposit. */
  walletFile?: string;
  /** "out" when this wallet pays the deposit, "in" when it gets the payout, "through" when neither. */
  direction?: string;
  /** "bridge" for a deposit that a wallet signs itself; absent when there is an address to pay to. */
  route?: string;
  coinFrom?: string;
  networkFrom?: string;
  coinTo?: string;
  networkTo?: string;
  /** Tickers, label and icon are for display only. */
  sendTicker?: string;
  receiveTicker?: string;
  toTicker?: string;
  payoutAsset?: string;
  fromNetworkLabel?: string;
  fromIcon?: string;
  /** As sent to the provider. */
  withdrawalAddress?: string;
  withdrawalExtraId?: string;
  refundAddress?: string;
  /** Of a bridge order: its run, who signs it, and how that went. */
  runId?: string;
  ethAccount?: string;
  signError?: string;
  signSteps?: Record<string, unknown>[];
  /**
   * Of a bridge order, from the step "deposit" on: the wallet may send the deposit from then on, whether or not
   * its answer arrives. Saved with it, the order has an id and is followed.
   */
  uuid?: string;
  /** The amount to deposit, for display only. */
  amount?: number;
  rate?: number;
  /** Of this wallet's own deposit. */
  payConfirmations?: number;
  /** The provider's word, in lower case. */
  status: string;
  startedAt?: number;
  /** Counts the changes that were saved. */
  rev?: number;
  /** What the provider's replies have told so far. */
  envelope: TypedSwapReply;
  deposit?: SwapOrderDeposit;
  asked?: AskedSwap;
  payment?: DepositPayment;
  /** This wallet's deposit transaction; "(unknown)" when the wallet was asked to pay and named none. */
  payTxId?: string | null;
  /** Once set, this order is never paid from the wallet. */
  depositConflict?: DepositConflict;
  /** When the provider first showed that it holds a deposit. */
  depositSeenAt?: number;
  /** When this wallet itself gave the order up as never paid. */
  expiredLocally?: number;
}

/** What has to be paid, written once when the order is created. No later reply changes it. */
export interface SwapOrderDeposit {
  address: string;
  /** The memo or tag that the payment must carry. */
  extraId: string;
  /** Exact decimal text. */
  amount: string;
  /** For senders that can't pay the first one. */
  altAddress: string;
  uri: string;
  notice: string;
  coinFrom: string;
  networkFrom: string;
  coinTo: string;
  networkTo: string;
  /** 0 when the provider named no end. */
  expiresAt: number;
  payoutAddress?: string;
}

/** What the user asked the provider for. Amounts are exact decimal text. */
export interface AskedSwap {
  side: "send" | "receive";
  amount: string;
  /** The amount to deposit that the user saw. */
  depositAmount: string;
  /** The least that the form promised; "" for an order from before it was kept. */
  payoutAmount: string;
  rateType: SwapRateType;
  payoutAddress: string;
  payoutExtraId: string;
}

/** How this wallet's own payment of the deposit stands; absent when the wallet was never asked. */
export type DepositPayment =
  { state: "started" | "unknown"; at: number } | { state: "sent"; at: number; txId: string };

/** Where later replies differ from what was fixed when the order was created. */
export interface DepositConflict {
  at: number;
  fields: ConflictField[];
}

export interface ConflictField {
  field: string;
  expected: string;
  got: string;
}
