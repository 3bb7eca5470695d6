// What the Bitcoin page knows about its wallet. Amounts are satoshis as decimal text, fee rates are numbers in
// satoshis per virtual byte, times are milliseconds since the epoch.
import type { BitcoinSettings, ServerAddress } from "./configuration.js";

export type BitcoinNetwork = BitcoinSettings["network"];

export interface BitcoinBalance {
  confirmedSat: string;
  /** What "Max" can send: the confirmed coins, and the change of the wallet's own payments. */
  sendableSat: string;
  totalSat: string;
  pendingSat: string;
}

/** Replaced and pushed as a whole with every change. */
export interface BitcoinState {
  /** "scanning" lasts from each new connection until its first refresh succeeds; later ones leave "running". */
  status: "stopped" | "opening" | "connecting" | "scanning" | "running";
  walletFile: string | null;
  network: BitcoinNetwork | null;
  /** The server of the current connection. */
  server: ServerAddress | null;
  /** While there is no connection: a server that was turned away because it belongs to another network. */
  wrongServer: ServerAddress | null;
  tipHeight: number | null;
  /** When the newest block was made, in epoch milliseconds. */
  tipTime: number | null;
  /** A refresh is under way. */
  scanning: boolean;
  /** How far the first scan has come. */
  progress: { purpose: number | null; account: number | null } | null;
  /** Null until the coins have been read. */
  balance: BitcoinBalance | null;
  /** An address has more transactions than the server can list, so the balance may lack some. */
  isCutShort: boolean;
  /** Whether any address has ever received anything. Null until the server has answered for all of them. */
  hasReceived: boolean | null;
  pendingSends: PendingSendView[];
  recordsNotice: RecordsNotice | null;
  /** The message for the user. */
  lastError: string | null;
}

/** A server's answer when it didn't accept a payment, in the wallet's words. */
export interface AnswerView {
  /** Only for a refusal that the wallet recognises. */
  refused: boolean;
  /** A clause that follows a colon. */
  reason: string;
  /** A sentence, or "". */
  advice: string;
}

/** "records": the wallet couldn't save that the payment had ended. */
export type StoppedBecause = "records" | "clock" | "age";

/** The state of a payment that the history doesn't show yet. */
export interface PendingStanding {
  lastAnswer: AnswerView | null;
  /** The confirmed transaction that made the payment impossible. */
  conflictTxid: string | null;
  /** The transaction that one of its coins should have come from, if that transaction was replaced. */
  replacedTxid: string | null;
  /** What `conflictTxid` or `spentBy` pays to the same address. */
  paidInsteadSat: string | null;
  /** A server has accepted it, perhaps before the user gave up on it. */
  taken: boolean;
  /** The servers no longer have it, probably because of its fee, and nothing else spends its coins. */
  isDropped: boolean;
  /** The wallet keeps sending it until then. */
  resendUntil: number;
  canGiveUp: boolean;
  /** Why the wallet's records say something else, as a phrase. */
  recordsError: string | null;
  stoppedBecause: StoppedBecause | null;
  /** Whether the server lists any coin that it spends; null before the coins have been read. */
  coinsListed: boolean | null;
  /** If the server lists none of them: the transaction in the history that spends one. */
  spentBy: string | null;
  /** The user removed its row from the history. */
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
      /** The files that the user hasn't been told about, oldest first. */
      keptAs: { name: string; at: number | null }[];
    };

export interface BitcoinHistoryRow {
  txid: string;
  /** Not above 0 while no block holds the transaction. */
  height: number;
  confirmations: number;
  /** Without a sign, which `direction` gives. */
  amountSat: string;
  direction: "in" | "out";
  /** Whom the wallet paid. Missing if it paid several addresses, or only its own. */
  toAddress?: string;
  /** The ids that the payment had before its sender raised the fee. */
  replaced?: string[];
  /** This wallet made the payment, and the blocks of more than a day have left it out. */
  waitsLong?: true;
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
  /** The wallet's very first address, which identifies it. */
  firstAddress: string;
  /** The wallet doesn't know yet which of its addresses were used. */
  mayBeUsed?: true;
}

export type AddressType = "pkh" | "sh" | "wpkh" | "wsh" | "tr";
export type AddressCheck = { ok: true; type: AddressType } | { ok: false; reason: string };

export type FeeTier = "fast" | "normal" | "slow";
export type FeeTiers = Record<FeeTier, number>;

/** Why the user has to confirm a fee separately. */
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
  /** Takes precedence over the tier. */
  feeRateSatPerVb?: number;
  tier?: FeeTier;
  /** Sends everything confirmed that is worth its fee, and takes the fee out of it. */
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

/** The result of a payment that was signed and sent out. It may have gone through, whatever the other fields say. */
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

export interface ProbedServers {
  /** Those that answer, fastest first. */
  servers: ServerLatency[];
  /** Those that the wallet can't use, because they belong to another network. */
  ofOtherNetworks: ServerAddress[];
}

interface ServerLatency extends ServerAddress {
  latencyMs: number;
  version: string[];
}
