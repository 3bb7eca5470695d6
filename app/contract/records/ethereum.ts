// What the Ethereum page knows about its wallet. Amounts are whole numbers of the smallest unit as decimal text,
// addresses are in checksum casing, times are milliseconds since the epoch unless a field says otherwise.
import type { EthereumSettings } from "./configuration.js";

export type EthereumNetwork = EthereumSettings["network"];

export interface EthereumToken {
  address: string;
  symbol: string;
  name: string;
  decimals: number;
  /** An image that comes with the pages. */
  icon?: string;
  /** The token's id at the price source. */
  coingeckoId?: string;
  /** Counts as worth a dollar while no price is known. */
  stable?: true;
  /** Added by the user. */
  custom?: true;
  /** The user doesn't want to see its balance. The history still names it. */
  hidden?: true;
}

export interface TokenBalance extends EthereumToken {
  /** Null while unknown, or when it could not be read, which isn't 0. */
  balanceAtomic: string | null;
  /** What pending transactions leave of it. Missing if they take nothing. */
  spendableAtomic?: string;
}

/** A token that the wallet only knows from transfers. Its name is whatever its author chose. */
export type UnlistedToken = Pick<EthereumToken, "address" | "symbol" | "decimals">;

export interface BalanceSnapshot {
  wei: string;
  /** What pending transactions leave of it. Missing if they take nothing. */
  spendableWei?: string;
  tokens: TokenBalance[];
}

export interface AccountEntry {
  /** The last step of the account's derivation path. */
  index: number;
  address: string;
  label: string;
}

export interface AccountView extends AccountEntry {
  active: boolean;
  /** Null before the first reading. */
  balanceWei: string | null;
  /** Whether it is known to hold some of the wallet's tokens. */
  holdsTokens: boolean;
}

/** Replaced and pushed as a whole with every change. Everything but the status is about the active account. */
export interface EthereumState {
  status: "stopped" | "opening" | "connecting" | "running";
  walletFile: string | null;
  network: EthereumNetwork | null;
  chainId: number | null;
  address: string | null;
  accountIndex: number | null;
  accounts: AccountView[];
  /** The wallet is looking for the accounts that its phrase was used with. */
  discoveringAccounts: boolean;
  /** The host alone: an address can carry an access token. */
  endpoint: string | null;
  blockNumber: number | null;
  /**
   * Set while the wallet's only endpoint is out of date: when its newest block was made. The balance is of that time, and
   * payments may not go out.
   */
  outdatedSince: number | null;
  refreshing: boolean;
  balance: BalanceSnapshot | null;
  /** Null until the history has been requested. */
  historyUnavailable: boolean | null;
  txNotices: TxNotice[];
  /** The message for the user. */
  lastError: string | null;
  /** The wallet has a connection, but can't tell yet whether what the servers show is current. */
  isWaitingForBlock: boolean;
  /** What to tell the user if no endpoint can be reached because of this computer's date. */
  wrongDate?: string;
}

export type TransactionKind = "eth" | "token" | "call";

export type TransactionStatus =
  /** In no block yet, as far as the wallet knows. It holds its nonce and its funds. */
  | "pending"
  /** Given up: all servers that may have received it say that they don't have it. */
  | "unsent"
  /** Given up without that certainty, so it may still go through. */
  | "stopped"
  /** Another transaction from the same account has used its nonce. */
  | "replaced"
  /** In a block, and successful. */
  | "confirmed"
  /** In a block, but it paid nothing except its fee. */
  | "failed";

/** What the user is told: "found" means that a transaction is pending again. */
export type NoticeKind = Exclude<TransactionStatus, "pending"> | "found";

/** News about a transaction that the wallet had stopped sending. */
export interface TxNotice {
  /** Unique to each notice, so that the user is told only once. */
  id: string;
  kind: NoticeKind;
  hash: string;
  txKind: TransactionKind;
  /** What a contract call was for. */
  label?: string;
  to: string;
  amountAtomic: string;
  symbol: string;
  decimals: number;
  /** Why a node refused it. */
  reason?: string;
  /** What replaced it: "stopped" for a transaction that the wallet itself had stopped sending. */
  by?: "stopped" | "other";
  /** What the user had been told before. */
  after?: NoticeKind;
  /** The wallet stopped sending it because the network had dropped it. */
  wasShown?: true;
  /** Another wallet repeated the payment with another fee. */
  wasRepeated?: true;
}

export interface EthereumHistoryRow {
  hash: string;
  /** The hash that it had before another wallet repeated it with another fee. */
  sentAs?: string;
  kind: TransactionKind;
  label?: string;
  direction: "in" | "out" | "self";
  amountAtomic: string;
  symbol: string;
  decimals: number;
  contractAddress?: string;
  from: string;
  to: string;
  nonce: number | null;
  /** In seconds; 0 when it isn't known. */
  timestamp: number;
  /** 0 while no block holds it. */
  blockNumber: number;
  confirmations: number;
  status: TransactionStatus;
  /** No endpoint has shown it yet, so it may not have gone out. */
  broadcastUnconfirmed?: true;
  /** The network has it, but no block has taken it for more than a day. */
  waitsLong?: true;
  /** Only when the account paid it. */
  feeWei?: string | null;
}

export interface EthereumHistory {
  /** Newest first. */
  rows: EthereumHistoryRow[];
  /** The tokens in the account's transfers that aren't in the wallet's list. The spam filter hides these transfers. */
  unlistedTokens: UnlistedToken[];
  /** The account that the rows belong to. */
  accountIndex: number;
  /** The history service didn't answer in full. */
  unavailable: boolean;
  /** Some rows were read from the chain itself. */
  degraded?: true;
  rateLimited?: true;
  reason?: string;
  /** The rows are from the last good answer. */
  fromCache?: true;
}

export type AddressVerdict =
  | { ok: true; address: string; /** It was written with a checksum. */ hadChecksum: boolean }
  | { ok: false; reason: string; /** It is a name to be resolved. */ ens?: true };

export interface EnsResolution {
  name: string;
  address: string;
  /** Only one server could say whose name it is, although the wallet has several. */
  unconfirmed?: true;
}

export type GasTier = "slow" | "normal" | "fast";
export interface GasFees {
  maxPriorityFeePerGas: string;
  maxFeePerGas: string;
}
export interface FeeLadderView extends Record<GasTier, GasFees> {
  baseFeeWei: string | null;
  gasLimitEthTransfer: string;
}

/** Why the user has to confirm a fee separately. */
export type FeeReasonView =
  | { code: "fee-total-high"; feeWei: string; limitWei: string }
  | { code: "fee-per-gas-high"; maxFeePerGas: string; limitWei: string }
  | { code: "fee-share-high"; feeWei: string; amountWei: string; limitPercent: number };

export interface EthSendRequest {
  toAddress: string;
  /** Not needed for a sweep. */
  amountAtomic?: string;
  /** Left out for ether. */
  tokenAddress?: string;
  tier?: GasTier;
  /** Both together take precedence over the tier. */
  maxFeePerGas?: string;
  maxPriorityFeePerGas?: string;
  sweep?: boolean;
}

/** A payment as it will be signed, held for two minutes. */
export interface EthSendPreview {
  planId: string;
  type: "eth" | "token";
  to: string;
  amountAtomic: string;
  symbol: string;
  decimals: number;
  token?: { address: string; symbol: string; decimals: number };
  gasLimit: string;
  maxFeePerGas: string;
  maxPriorityFeePerGas: string;
  /** The most that the fee can come to. */
  maxCostWei: string;
  /** What the fee will probably come to. */
  expectedCostWei: string;
  /** The payee's account doesn't exist yet, and creating it is most of the fee. */
  createsAccount?: true;
  /** Only for ether: the least that the account has left after this payment and the pending ones. */
  restWei?: string;
  nonce: number;
  sweep: boolean;
  feeReasons: FeeReasonView[];
  /**
   * The account's earlier transaction that holds this one up, perhaps for hours, because its fee is too low now. Worded
   * for the user, such as "payment of 0.5 ETH".
   */
  waitsFor: string | null;
  /**
   * Set if only one server reports a pending payment that this wallet didn't make. The plan above pays after that
   * payment, and this one replaces it.
   */
  replacement?: EthReplacement;
}

export type EthReplacement =
  | EthSendPreview
  /** Why the engine can't make it, worded for the user. */
  | { refusal: string };

/** The result of a payment that was signed. It must not be reported as failed. */
export interface EthSendResult {
  hash: string;
  maxCostWei: string;
  nonce: number;
  /** No endpoint is known to have it yet. */
  broadcastUnconfirmed?: true;
  resendUntil?: number;
  refusal?: string;
}

export interface TokenMetadata {
  address: string;
  name: string;
  symbol: string;
  decimals: number;
}

/** Shown for a token without an image. */
export interface Monogram {
  letter: string;
  hue: number;
}
