// The types that the modules of the Bitcoin wallet share. A transaction's id is always 64 lower-case hex digits in
// display order; amounts are in satoshis.
import type { BitcoinNetwork } from "../../contract/records/bitcoin.js";

/** BIP84 native SegWit, BIP49 wrapped SegWit, BIP44 legacy. */
export type Purpose = 84 | 49 | 44;

/** 0 for receive addresses, 1 for change. */
export type ChainIndex = 0 | 1;

/** The content of a wallet file. */
export interface WalletPayload {
  version: 1;
  /** Missing in files of the first versions, which knew only the main network. */
  network?: BitcoinNetwork;
  mnemonic: string;
  passphrase?: string;
  createdAt: number;
  restored?: true;
}

export interface AddressInfo {
  address: string;
  publicKey: Uint8Array;
  /** The path below the account's node: chain and index. */
  path: string;
  /** The output script that pays it. */
  script: Uint8Array;
  /** Only for wrapped SegWit: the script that the output script commits to. */
  redeemScript: Uint8Array | null;
}

export interface HistoryEntry {
  tx_hash: string;
  /** 0 in the mempool, -1 if a parent is unconfirmed, too. */
  height: number;
}

export interface AddressEntry extends AddressInfo {
  index: number;
  /** How Electrum servers identify the address. */
  scriptHash: string;
  used: boolean;
  history: HistoryEntry[];
}

export interface ChainWalk {
  entries: AddressEntry[];
  /** One past the last used address. */
  nextIndex: number;
}

export interface DiscoveredAccount {
  purpose: Purpose;
  account: number;
  receive: ChainWalk;
  change: ChainWalk;
  used: boolean;
}

export interface Outpoint {
  txid: string;
  vout: number;
}

/** A coin of the wallet, and where to find its key. */
export interface CoinEntry extends Outpoint {
  valueSat: bigint;
  /** Above 0 if the coin is in a block. */
  height: number;
  /** A block's reward, which can't be spent before the block has 100 confirmations. */
  isReward?: boolean;
  address: string;
  path: string;
  script: Uint8Array;
  redeemScript: Uint8Array | null;
  purpose: Purpose;
  account: number;
  chain: ChainIndex;
  index: number;
}

export interface DecodedInput extends Outpoint {
  /**
   * The hex at the place where the public key is if the wallet's own key signed the input. Missing if there is
   * nothing at that place.
   */
  shownKey?: string;
}

export interface DecodedTx {
  inputs: DecodedInput[];
  outputs: { scriptHex: string; valueSat: bigint }[];
  /** The transaction has many outputs, and those that don't concern the wallet are blank. */
  isShortened?: true;
}

/** Every transaction that the session has read, by its id. */
export type TxCache = Map<string, DecodedTx>;

export interface HistoryItem {
  txid: string;
  height: number;
  confirmations: number;
  /** How it changed the wallet's funds, including the fee. */
  deltaSat: bigint;
  direction: "in" | "out";
  /** The output script that the wallet paid, in hex. Missing unless there is exactly one that isn't its own. */
  paidScript?: string;
}

export interface PlannedOutput {
  address: string;
  valueSat: bigint;
  isChange: boolean;
}

/** A complete plan of a payment, which is never changed afterwards. */
export interface TxPlan {
  readonly inputs: readonly CoinEntry[];
  /** The payee comes first. */
  readonly outputs: readonly PlannedOutput[];
  readonly feeSat: bigint;
  /** 0 if there is no change output. */
  readonly changeSat: bigint;
  readonly vsize: number;
  readonly totalInputSat: bigint;
  /** What the payee gets. */
  readonly amountSat: bigint;
  readonly sweep: boolean;
}

export interface ParsedTx {
  txid: string;
  inputs: Outpoint[];
  outputs: { amount: bigint; script: Uint8Array }[];
}

export interface SignedTx {
  hex: string;
  txid: string;
  vsize: number;
  feeSat: bigint;
}

export type AnswerCode =
  | "conflict"
  | "inputs-missing"
  | "fee-too-low"
  | "too-long-chain"
  | "mempool-full"
  | "bad-signature"
  | "dust"
  | "not-final"
  | "fee-too-high"
  | "malformed"
  | "other"
  | "server-trouble";

/** All that is kept of a server's answer to a broadcast. */
export interface BroadcastAnswer {
  refused: boolean;
  code: AnswerCode;
}

export type RecordsErrorCode = "closed" | "blocked" | "replaced" | "write";

/**
 * A signed payment, from before its bytes leave until it is settled. Amounts are decimal text, times are epoch
 * milliseconds.
 */
export interface PendingRecord {
  txid: string;
  hex: string;
  inputs: Outpoint[];
  /** The funding transactions of coins that were unconfirmed, and the coins that those spend. */
  parents: { txid: string; spends: Outpoint[] }[];
  payScript: string;
  createdAt: number;
  toAddress: string;
  amountSat: string;
  feeSat: string;
  changeSat: string;
  /** Null unless a server is known to have it. */
  acceptedAt: number | null;
  /** A server has had it, even if none has it now. */
  wasTaken: boolean;
  /** It was taken, and the network has lost it since. One server alone can't tell. */
  isDropped: boolean;
  /** The history has shown it in a block, which can still be replaced. */
  wasConfirmed: boolean;
  /** When the history stopped showing a payment that was in a block. The wallet then sends it again. */
  droppedAt: number | null;
  lastAnswer: BroadcastAnswer | null;
  stoppedAt: number | null;
  stoppedWhy: "age" | "clock" | null;
  recordsError: RecordsErrorCode | null;
  givenUpAt: number | null;
  hidden: boolean;
  refusedAt: number | null;
  failedAt: number | null;
  conflictTxid: string | null;
  replacedTxid: string | null;
  paidInsteadSat: string | null;
}

/** What code that sends requests needs to know of the Electrum connection. */
export interface ElectrumRequests {
  /** Whether requests can be sent, if that can change. */
  readonly connected?: boolean;
  /**
   * Rejects with an `answeredError` if the server refused the request, and with a `notSentError` if the request
   * never left. After any other error, the server may have got it.
   */
  request(method: string, params?: readonly unknown[]): Promise<unknown>;
}
