// A cross-chain swap order as a page saves it: what the user asked for, the deposit that the provider wants,
// the provider's progress, and what this wallet did about paying.
import type { SwapRateType } from "../../../../contract/records/swap.js";
import type { TypedSwapReply } from "../typed-reply.js";

/** How long an order may wait for a deposit. The wallet doesn't pay an older one. */
export const UNPAID_ORDER_MAX_AGE_MS = 24 * 60 * 60 * 1000;

/** Pages may put further fields on an order, which are saved with it. Times are in milliseconds. */
export interface SwapOrder {
  /** The provider's order id; null for a bridge order until its deposit has one. */
  txId?: string | null;
  provider?: string;
  /** The wallet that the order was made in. No other wallet pays its deposit. */
  walletFile?: string;
  /** That wallet's first address: after a deletion, another wallet may get its file's name. */
  walletAddress?: string;
  /** "out" if this wallet pays the deposit, "in" if it gets the payout, "through" if neither. */
  direction?: string;
  /** "bridge" for a deposit that a wallet signs itself; missing if there is an address to pay to. */
  route?: string;
  coinFrom?: string;
  networkFrom?: string;
  coinTo?: string;
  networkTo?: string;
  /** Tickers and label are for display only. */
  sendTicker?: string;
  receiveTicker?: string;
  payoutAsset?: string;
  fromNetworkLabel?: string;
  /** As sent to the provider. */
  withdrawalAddress?: string;
  withdrawalExtraId?: string;
  refundAddress?: string;
  /** Only for a bridge order: its run, the account that signs, and how signing went. */
  runId?: string;
  ethAccount?: string;
  signError?: string;
  /** Missing in orders of earlier versions, whose errors could quote others. */
  hasOwnTexts?: true;
  signSteps?: Record<string, unknown>[];
  /**
   * Only for a bridge order, from the step "deposit" on: the wallet may send the deposit from then on, whether
   * or not its answer arrives. Once this is saved, the order has an id and is tracked.
   */
  uuid?: string;
  /** The amount to deposit, for display only. */
  amount?: number;
  rate?: number;
  /** The confirmations of this wallet's own deposit. */
  payConfirmations?: number;
  /** The provider's status, in lower case. */
  status: string;
  startedAt?: number;
  /** What the provider's replies have said so far. */
  envelope: TypedSwapReply;
  deposit?: SwapOrderDeposit;
  /** How much of the deposit has reached the provider: the sender's exchange may keep its fee from it. */
  arrivedAmount?: string;
  asked?: AskedSwap;
  payment?: DepositPayment;
  /** This wallet's deposit transaction; "(unknown)" if the wallet was asked to pay and returned no id. */
  payTxId?: string | null;
  /** Once set, this order is never paid from the wallet. */
  depositConflict?: DepositConflict;
  /** The user has asked for the deposit's address, to pay from another wallet than the one that made the order. */
  isAddressGiven?: true;
  /**
   * Another transaction was confirmed in place of this wallet's deposit. It may be the same deposit with a higher
   * fee.
   */
  isDepositReplaced?: true;
  /** When the provider first showed that it holds a deposit. */
  depositSeenAt?: number;
  /** The provider still reported the order as ended when it was too old to progress. */
  isAskedLate?: true;
  /** When this wallet gave the order up as never paid. */
  expiredLocally?: number;
}

/** What has to be paid, fixed when the order is created. No later reply changes it. */
export interface SwapOrderDeposit {
  address: string;
  /** The memo or tag that the payment must carry. */
  extraId: string;
  /** An exact decimal string. */
  amount: string;
  /** The address for senders that can't pay to `address`. */
  altAddress: string;
  uri: string;
  notice: string;
  coinFrom: string;
  networkFrom: string;
  coinTo: string;
  networkTo: string;
  /** 0 if the provider set no deadline. */
  expiresAt: number;
  payoutAddress?: string;
  /** What a fixed rate promises to pay out. Missing at a floating rate, which only gives an estimate. */
  payoutAmount?: string;
}

/** What the user asked the provider for. Amounts are exact decimal strings. */
export interface AskedSwap {
  side: "send" | "receive";
  amount: string;
  /** The amount to deposit that the user was shown. */
  depositAmount: string;
  /** The payout that the form showed; "" for an older order, which didn't record it. */
  payoutAmount: string;
  rateType: SwapRateType;
  payoutAddress: string;
  payoutExtraId: string;
}

/** The state of this wallet's own payment of the deposit; missing if the wallet was never asked to pay. */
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
