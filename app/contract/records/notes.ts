import type { Failure } from "./application.js";

/** What is known about a wallet's shared notes without its password. */
export interface NotesStatus {
  ok: true;
  enabled: boolean;
  /** Shown to the wallet's other holders beside the notes of this computer. */
  author: string;
  deviceId: string;
  /** The notes can be read and written now. */
  keysReady: boolean;
  /** Identifies the wallet in the page's storage. */
  walletKey: string;
  contactsSync: boolean;
  /** The user was never asked whether to share the contact book as well. */
  contactsPrompt: boolean;
}

/** A note on a transaction as it is sent. The main process adds who wrote it. */
export interface OwnNote {
  txHash: string;
  /** Empty for a note that was deleted. */
  note: string;
  updatedAt: number;
  deleted: boolean;
}

/** A note as another holder of the wallet, or this one earlier, has sent it. */
export interface SharedNote extends OwnNote {
  author: string;
  deviceId: string;
  /** Sent from this profile or a copy of it. Another holder can use any author and device id. */
  isProven: boolean;
  /** The server's count of changes when it arrived. */
  seq: number;
}

export type NotesFailureCode =
  /** Requested again too soon. */
  | "throttled"
  /** The server can't be reached, or is too busy. */
  | "network"
  | "rate_limited"
  | "server_error"
  | "backoff"
  /** The server answers, but refuses. */
  | "unavailable"
  | "bucket_full"
  | "bad_token"
  | "bad_request"
  /** The server was reset, or went back to an earlier state. */
  | "records_lost";

/**
 * `code` tells failures of the server apart. With `starting` the same request may succeed soon: the wallet
 * program has yet to answer, or the wallet was locked while its keys were made.
 */
export interface NotesFailure extends Failure {
  code?: NotesFailureCode;
  starting?: true;
}
