// The types that the modules of the Ethereum wallet share. Amounts are integers in the smallest unit, addresses are
// in checksum casing, hashes are compared in lower case.
import type {
  AccountEntry,
  EthereumNetwork,
  NoticeKind,
  TransactionKind,
  TransactionStatus,
} from "../../contract/records/ethereum.js";

/** The content of a wallet file. Fields that an older or newer version added are written back unchanged. */
export interface EthereumWalletPayload {
  version: 1;
  /** Absent means the main network. */
  network?: EthereumNetwork;
  mnemonic: string;
  passphrase?: string;
  /** The active account's address, for code that reads the file without opening the wallet. */
  address: string;
  accounts: AccountEntry[];
  activeAccountIndex: number;
  /** The transactions of all accounts, in the order in which they were signed. */
  pendingTxs: PendingTx[];
  createdAt: number;
  restored?: true;
  /** Keyed by account index, and shown until the chain has been read again. */
  lastBalances?: Record<string, LastBalance>;
  /** What contract calls were for, keyed by transaction hash. */
  callLabels?: Record<string, string>;
}

interface LastBalance {
  wei: string;
  /** Keyed by the token's address in lower case. Null if the balance couldn't be read. */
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

/** A complete transaction, which is never changed afterwards. */
export type EthTxPlan = Readonly<
  | (PlanFields & { type: "eth"; sweep: boolean; restWei: bigint })
  | (PlanFields & {
      type: "token";
      recipient: string;
      token: Readonly<{ address: string; symbol: string; decimals: number }>;
      amountAtomic: bigint;
      sweep: boolean;
    })
  | (PlanFields & { type: "call" })
>;

/** A signed transaction, from before its broadcast until the history has it. All of it is in the wallet file. */
export interface PendingTx {
  hash: string;
  /** The hash that it had before another wallet repeated it with another fee. */
  sentAs?: string;
  nonce: number;
  /** Missing in old files, which means the first account. */
  from?: string;
  /** The payee, or the contract of a call. */
  to: string;
  kind: TransactionKind;
  label?: string;
  amountAtomic: string;
  symbol: string;
  decimals: number;
  /** The token that the transaction moves; missing for ether. */
  contractAddress?: string;
  maxCostWei: string;
  createdAt: number;
  /** When the call's own deadline passes, in epoch milliseconds. */
  validUntil?: number;

  /** Absent means "pending". */
  status?: TransactionStatus;

  /** Set from the signing until an endpoint shows the transaction, or until it is given up. */
  broadcastUnconfirmed?: true;
  /**
   * A node's last reason for refusing it, kept for as long as `broadcastUnconfirmed` is set. These are the node's own
   * words, like `gaveUpReason`: pages get only what `explainRefusal` makes of them.
   */
  refusal?: string;
  /** The signed bytes, kept until the transaction is written off or its block is final, to send them again. */
  rawTransaction?: string;
  /** When its nonce was first seen used, kept until the wallet knows whether by this transaction or another one. */
  nonceUsedSeenAt?: number;
  /** Set while it is pending again after the wallet had written it off or seen it in a block. */
  cameBack?: true;

  /** Why a node refused it. Set only for "unsent". */
  gaveUpReason?: string;
  /** Set for "replaced": "stopped" if the wallet had given up the transaction that took the nonce. */
  replacedBy?: "stopped" | "other";

  /** The block that holds it. Set for "confirmed" and "failed", like the next two. */
  blockNumber?: number;
  /** The fee that it paid, if the receipt says so. */
  feeWei?: string;
  /** Removed once the block can't be replaced any more. */
  unsettled?: true;

  /** Set when its outcome contradicts what the user was told, until the page has shown the news. */
  notice?: PendingNotice;
  /** How many notices of each kind there have been. */
  noticed?: Partial<Record<NoticeKind, number>>;
}

export interface PendingNotice {
  kind: NoticeKind;
  /** What the user had been told before. */
  after?: NoticeKind;
  /** Set for "stopped" if an endpoint had shown the transaction. */
  wasShown?: true;
}

export interface FeeTier {
  maxPriorityFeePerGas: bigint;
  maxFeePerGas: bigint;
}

/** The fee chosen for a transaction. */
export interface ChosenFee extends FeeTier {
  /** The next block's base fee, or null if it isn't known. */
  baseFeeWei: bigint | null;
}

export interface FeeLadder {
  /** Null if only a gas price was available. */
  baseFeeWei: bigint | null;
  slow: FeeTier;
  normal: FeeTier;
  fast: FeeTier;
}

/** Why the user must confirm a fee separately. */
export type FeeReason =
  | { code: "fee-total-high"; feeWei: bigint; limitWei: bigint }
  | { code: "fee-per-gas-high"; maxFeePerGas: bigint; limitWei: bigint }
  | { code: "fee-share-high"; feeWei: bigint; amountWei: bigint; limitPercent: number };
