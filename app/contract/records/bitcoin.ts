// What the Bitcoin page knows of its wallet. Amounts are satoshis as decimal text, fee rates are numbers in
// satoshis per virtual byte, times are milliseconds since the epoch.
import type { BitcoinSettings, ServerAddress } from "./configuration.js";

export type BitcoinNetwork = BitcoinSettings["network"];

export interface BitcoinBalance {
  confirmedSat: string;
  totalSat: string;
  pendingSat: string;
}

/** Replaced and pushed as a whole with every change. */
export interface BitcoinState {
  /** "scanning" is only the first look at a wallet's addresses; later ones leave "running" alone. */
  status: "stopped" | "opening" | "connecting" | "scanning" | "running";
  walletFile: string | null;
  network: BitcoinNetwork | null;
  /** Of the connection there is now. */
  server: ServerAddress | null;
  tipHeight: number | null;
  /** A refresh is under way. */
  scanning: boolean;
  /** Where the first look has come to. */
  progress: { purpose: number | null; account: number | null } | null;
  /** Null until the coins have been read. */
  balance: BitcoinBalance | null;
  pendingSends: PendingSendView[];
  recordsNotice: RecordsNotice | null;
  /** For the user. */
  lastError: string | null;
}

/** What a server said instead of taking a payment, in the wallet's words. */
export interface AnswerView {
  /** Only for a refusal that the wallet recognises. */
  refused: boolean;
  /** A clause that follows a colon. */
  reason: string;
  /** A sentence, or "". */
  advice: string;
}

/** "records": the wallet could not write down that the payment had ended. */
export type StoppedBecause = "records" | "clock" | "age";

/** How a payment stands that the history doesn't show yet. */
export interface PendingStanding {
  lastAnswer: AnswerView | null;
  /** The confirmed transaction that made the payment impossible. */
  conflictTxid: string | null;
  /** The transaction that one of its coins was to come from, when that one was replaced. */
  replacedTxid: string | null;
  /** What `conflictTxid` paid to the same address. */
  paidInsteadSat: string | null;
  /** A server has taken it, perhaps before the user gave up on it. */
  taken: boolean;
  /** Until then the wallet sends it by itself. */
  resendUntil: number;
  canGiveUp: boolean;
  /** Why the wallet's records say something else, as a phrase. */
  recordsError: string | null;
  stoppedBecause: StoppedBecause | null;
  /** Whether the server lists any coin that it spends; null before the coins have been read. */
  coinsListed: boolean | null;
  /** The user took its row out of the history. */
  hidden: boolean;
}

export type PendingSendStatus =
  "failed" | "given-up" | "refused" | "accepted" | "unconfirmed" | "stopped";

export interface PendingSendView extends PendingStanding {
  txid: string;
  status: PendingSendStatus;
  toAddress: string;
  amountSat: string;
  feeSat: string;
  createdAt: number;
}

export type RecordsNotice =
  | { kind: "out-of-reach" | "in-the-way"; fileName: string }
  | {
      kind: "set-aside";
      fileName: string;
      /** The files that the user has not been told of, oldest first. */
      keptAs: { name: string; at: number | null }[];
    };

export interface BitcoinHistoryRow {
  txid: string;
  /** Not above 0 while no block holds the transaction. */
  height: number;
  confirmations: number;
  /** Without a sign: the direction has it. */
  amountSat: string;
  direction: "in" | "out";
}

/** A payment that the wallet's history doesn't show yet. */
export interface PendingHistoryRow extends BitcoinHistoryRow, PendingStanding {
  sendStatus: PendingSendStatus;
}

export interface ReceiveAddress {
  address: string;
  /** From the root of the wallet's keys. */
  path: string;
  index: number;
  /** The wallet hasn't seen yet which of its addresses were used. */
  mayBeUsed?: true;
}

export type AddressType = "pkh" | "sh" | "wpkh" | "wsh" | "tr";
export type AddressCheck = { ok: true; type: AddressType } | { ok: false; reason: string };

export type FeeTier = "fast" | "normal" | "slow";
export type FeeTiers = Record<FeeTier, number>;

/** Why a fee is asked about separately. */
export type FeeWarning =
  | { code: "fee-rate-high"; feeRateSatPerVb: number; limitSatPerVb: number }
  | {
      code: "fee-share-high";
      feeSat: string;
      amountSat: string;
      feePercent: number;
      limitPercent: number;
    }
  | { code: "fee-amount-high"; feeSat: string; limitSat: string };

export interface SendRequest {
  toAddress: string;
  /** Not needed for a sweep. */
  amountSat?: string;
  /** Wins over the tier. */
  feeRateSatPerVb?: number;
  tier?: FeeTier;
  /** Everything confirmed that is worth its fee is sent, and the fee comes out of it. */
  sweep?: boolean;
}

/** A payment as it will be signed, held for two minutes. */
export interface SendPlanPreview {
  planId: string;
  /** What the recipient gets. */
  amountSat: string;
  feeSat: string;
  changeSat: string;
  totalInputSat: string;
  vsize: number;
  /** The rate that was asked for. */
  feeRateSatPerVb: number;
  inputCount: number;
  sweep: boolean;
  toAddress: string;
  feeWarnings: FeeWarning[];
  /** The amounts of earlier payments to the same address that still wait for a block. */
  waitingSat: string[];
}

/** Of a payment that was signed and handed out: it may have gone through whatever else stands here. */
export interface SendResult {
  txid: string;
  feeSat: string;
  vsize: number;
  /** False once a server is known to have it. */
  broadcastUnconfirmed: boolean;
  lastAnswer: AnswerView | null;
  resendUntil: number;
  stopped: boolean;
  stoppedBecause: StoppedBecause | null;
  recordsError: string | null;
}

export interface ServerLatency extends ServerAddress {
  latencyMs: number;
  version: string[];
}
