import type { Failure } from "./application.js";

/** What is known of a wallet's shared notes without its password. */
export interface NotesStatus {
  ok: true;
  enabled: boolean;
  /** Shown to the wallet's other holders beside the notes of this computer. */
  author: string;
  deviceId: string;
  /** The notes can be read and written now. */
  keysReady: boolean;
  /** Names the wallet in the page's stores. */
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
  /** The server's count of changes when it came in. */
  seq: number;
}

export type NotesFailureCode =
  /** Asked again too soon. */
  | "throttled"
  /** The server can't be reached, or has no time. */
  | "network"
  | "rate_limited"
  | "server_error"
  | "backoff"
  /** The server answers and refuses. */
  | "unavailable"
  | "bucket_full"
  | "bad_token"
  | "bad_request"
  /** The server has begun anew, or went back to an earlier state. */
  | "records_lost";

/**
 * `code` tells failures of the server apart. With `starting` the same request may succeed soon: the wallet
 * program has yet to answer, or the wallet was locked while its keys were made.
 */
export interface NotesFailure extends Failure {
  code?: NotesFailureCode;
  starting?: true;
}
