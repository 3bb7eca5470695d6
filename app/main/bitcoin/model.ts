// What the modules of the Bitcoin wallet hand each other. A transaction's id is always 64 lower-case hex
// digits in the order in which it is displayed; amounts are satoshis.
import type { BitcoinNetwork } from "../../contract/records/bitcoin.js";

/** BIP84 native SegWit, BIP49 wrapped SegWit, BIP44 legacy. */
export type Purpose = 84 | 49 | 44;

/** 0 for the addresses given to others, 1 for change. */
export type ChainIndex = 0 | 1;

/** The content of a wallet file. */
export interface WalletPayload {
  version: 1;
  /** Left out by the first versions, which knew only the main network. */
  network?: BitcoinNetwork;
  mnemonic: string;
  passphrase?: string;
  /** Where discovery looks. Left out or empty for everywhere. */
  scanPurposes?: Purpose[];
  createdAt: number;
  restored?: true;
}

export interface AddressInfo {
  address: string;
  publicKey: Uint8Array;
  /** From the account's node: chain and index. */
  path: string;
  /** The output script that pays it. */
  script: Uint8Array;
  /** Only for wrapped SegWit: what the output script commits to. */
  redeemScript: Uint8Array | null;
}

export interface HistoryEntry {
  tx_hash: string;
  /** 0 in the mempool, -1 there with an unconfirmed parent. */
  height: number;
}

export interface AddressEntry extends AddressInfo {
  index: number;
  /** By which Electrum servers know the address. */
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

/** A coin of the wallet, and where its key is. */
export interface CoinEntry extends Outpoint {
  valueSat: bigint;
  /** As the server listed it: above 0 in a block. */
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
   * Where the public key stands if the wallet's own key signed the input, as hex. Left out where nothing
   * stands there.
   */
  shownKey?: string;
}

export interface DecodedTx {
  inputs: DecodedInput[];
  outputs: { scriptHex: string; valueSat: bigint }[];
  /** It has many outputs, and those that don't concern the wallet are blank. */
  isShortened?: true;
}

/** Every transaction that the session has read, by its id. */
export type TxCache = Map<string, DecodedTx>;

export interface HistoryItem {
  txid: string;
  height: number;
  confirmations: number;
  /** What it changed in the wallet's funds, the fee included. */
  deltaSat: bigint;
  direction: "in" | "out";
}

export interface PlannedOutput {
  address: string;
  valueSat: bigint;
  isChange: boolean;
}

/** A payment with all its figures. Nothing changes it afterwards. */
export interface TxPlan {
  readonly inputs: readonly CoinEntry[];
  /** The payee first. */
  readonly outputs: readonly PlannedOutput[];
  readonly feeSat: bigint;
  /** 0 without a change output. */
  readonly changeSat: bigint;
  readonly vsize: number;
  readonly totalInputSat: bigint;
  /** What the payee gets. */
  readonly amountSat: bigint;
  readonly sweep: boolean;
}

export interface ParsedTx {
  txid: string;
  /** As they were given. */
  bytes: Uint8Array;
  inputs: Outpoint[];
  outputs: { amount: bigint; script: Uint8Array }[];
}

export interface SignedTx {
  hex: string;
  txid: string;
  vsize: number;
  feeSat: bigint;
  /** The transactions that its coins come from, and what those spend. */
  fundings: { txid: string; inputs: Outpoint[] }[];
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

/** All that is kept of what a server said about a broadcast. */
export interface BroadcastAnswer {
  refused: boolean;
  code: AnswerCode;
}

export type RecordsErrorCode = "closed" | "blocked" | "write";

/** A signed payment, from before its bytes leave until it is settled. Amounts are decimal text, times epoch milliseconds. */
export interface PendingRecord {
  txid: string;
  hex: string;
  inputs: Outpoint[];
  /** For coins that were unconfirmed: what their funding transactions spend. */
  parents: { txid: string; spends: Outpoint[] }[];
  payScript: string;
  createdAt: number;
  toAddress: string;
  amountSat: string;
  feeSat: string;
  changeSat: string;
  /** While a server is known to have it. */
  acceptedAt: number | null;
  /** The history has shown it in a block. That block can still be replaced. */
  wasInBlock: boolean;
  /** When the history stopped showing a payment that was in a block: the wallet sends it again. */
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

/** The Electrum connection, as far as those who ask it something need to know it. */
export interface ElectrumRequests {
  /** Says whether requests can leave, where that changes. */
  readonly connected?: boolean;
  /**
   * Fails with an `answeredError` for what the server refused, and with a `notSentError` when the request
   * never left. After any other failure the server may have taken it.
   */
  request(method: string, params?: readonly unknown[]): Promise<unknown>;
}
