// What the modules of the Ethereum wallet hand each other. Amounts are whole numbers of the smallest unit,
// addresses are in checksum casing, hashes are compared in lower case.
import type {
  AccountEntry,
  EthereumNetwork,
  NoticeKind,
  TransactionKind,
  TxNotice,
} from "../../contract/records/ethereum.js";

/** The content of a wallet file. What an older or newer version has beside it is written back unchanged. */
export interface EthereumWalletPayload {
  version: 1;
  /** Left out for the main network. */
  network?: EthereumNetwork;
  mnemonic: string;
  passphrase?: string;
  /** Of the active account, for readers that open no session. */
  address: string;
  accounts: AccountEntry[];
  activeAccountIndex: number;
  /** Null until the accounts that the phrase was used with have been looked for. */
  accountsDiscoveredAt: number | null;
  /** Of every account, in the order in which they were signed. */
  pendingTxs: PendingTx[];
  createdAt: number;
  restored?: true;
  /** By account index, to be shown until the chain has been read again. */
  lastBalances?: Record<string, LastBalance>;
  /** The chain's newest block then, so that no endpoint is believed that has yet to get there. */
  lastBlockNumber?: number;
  /** What contract calls were for, by their hashes. */
  callLabels?: Record<string, string>;
}

interface LastBalance {
  wei: string;
  /** By the token's address in lower case. Null where it could not be read. */
  tokens: Record<string, string | null>;
}

export interface AccountKey {
  address: string;
  privateKey: Uint8Array;
}

interface GasFields {
  gasLimit: bigint;
  maxFeePerGas: bigint;
  maxPriorityFeePerGas: bigint;
}

interface PlanFields extends GasFields {
  chainId: number;
  nonce: number;
  /** Where the transaction goes: the payee, or the contract. */
  to: string;
  valueWei: bigint;
  data: string;
  /** The most that the fee can come to. */
  maxCostWei: bigint;
}

/** A transaction with all its figures. Nothing changes it afterwards. */
export type EthTxPlan = Readonly<
  | (PlanFields & { type: "eth"; sweep: boolean })
  | (PlanFields & {
      type: "token";
      recipient: string;
      token: Readonly<{ address: string; symbol: string; decimals: number }>;
      amountAtomic: bigint;
      sweep: boolean;
    })
  | (PlanFields & { type: "call" })
>;

type TxStatus = "pending" | "unsent" | "stopped" | "replaced" | "confirmed" | "failed";

/** A signed transaction, from before its bytes leave until the history has it. All of it lies in the wallet file. */
export interface PendingTx {
  hash: string;
  nonce: number;
  /** Missing in old files, where it was the first account. */
  from?: string;
  /** Who is paid, or the contract of a call. */
  to: string;
  kind: TransactionKind;
  label?: string;
  amountAtomic: string;
  symbol: string;
  decimals: number;
  /** Of a token. */
  contractAddress?: string;
  maxCostWei: string;
  createdAt: number;
  /** When a call's own deadline passes. */
  validUntil?: number;

  /** No endpoint has shown it yet. */
  broadcastUnconfirmed?: true;
  /** The signed bytes, for as long as they may have to be sent again. */
  rawTransaction?: string;
  /** The endpoints that may hold it, by the keys that stand for their addresses. */
  handedTo?: string[];
  refusal?: string;

  /** Absent is "pending". */
  status?: TxStatus;
  blockNumber?: number;
  feeWei?: string;
  /** The block that holds it can still be replaced. */
  unsettled?: true;
  nonceUnused?: true;
  gaveUpAt?: number;
  gaveUpReason?: string;
  replacedBy?: "stopped" | "other";
  cameBack?: true;
  nonceUsedSeenAt?: number;
  notice?: PendingNotice;
  /** How many notices of each kind there have been. */
  noticed?: Partial<Record<NoticeKind, number>>;
}

export interface PendingNotice {
  kind: NoticeKind;
  reason?: string;
  by?: "stopped" | "other";
  after?: TxNotice["after"];
  at: number;
  nth?: number;
}

export interface FeeTier {
  maxPriorityFeePerGas: bigint;
  maxFeePerGas: bigint;
}

export interface FeeLadder {
  /** Null where only a gas price was to be had. */
  baseFeeWei: bigint | null;
  slow: FeeTier;
  normal: FeeTier;
  fast: FeeTier;
}

/** Why a fee needs a yes of its own. */
export type FeeReason =
  | { code: "fee-total-high"; feeWei: bigint; limitWei: bigint }
  | { code: "fee-per-gas-high"; maxFeePerGas: bigint; limitWei: bigint }
  | { code: "fee-share-high"; feeWei: bigint; amountWei: bigint; limitPercent: number };

/** Asks one or several endpoints. */
export type RpcRequest = (method: string, params?: readonly unknown[]) => Promise<unknown>;
