// The types that the modules of the Ethereum wallet share. Amounts are integers in the smallest unit, addresses are
// in checksum casing, hashes are compared in lower case.
import type {
  AccountEntry,
  EthereumNetwork,
  NoticeKind,
  TransactionKind,
  TxNotice,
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
  /** Null until the wallet has looked for the accounts that the phrase was used with. */
  accountsDiscoveredAt: number | null;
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

/** A signed transaction, from before its broadcast until the history has it. All of it is in the wallet file. */
export interface PendingTx {
  hash: string;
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

  /** No endpoint has shown it yet. */
  broadcastUnconfirmed?: true;
  /** The signed bytes, kept for as long as they may have to be sent again. */
  rawTransaction?: string;
  refusal?: string;

  /** Absent means "pending". */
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
  /** Set while its nonce has been used, and it isn't known by which transaction. */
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
