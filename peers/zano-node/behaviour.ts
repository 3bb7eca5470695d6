/** How a wallet program is to misbehave. Its times are real ones, whatever the speed of the rest. */
export interface WalletBehaviour {
  /** Takes every request and never answers. */
  silent?: boolean;
  /** Does what it was asked, but answers only after this time. */
  answerAfterMs?: number;
  /** Answers this in place of doing what it was asked. */
  answerWith?: "web-page" | "server-error";
  /** Cuts the connection of a `transfer` or a `register_alias`, before or after paying. */
  cutTransfer?: "unpaid" | "paid";
  /** Pays when it gets a `transfer`, and never answers it. */
  holdTransfer?: boolean;
  /** Each look for new blocks lasts at least this long, and nothing is answered meanwhile. */
  scanMs?: number;
  /** Ends by a segmentation fault in the middle of the next look for new blocks. */
  crashInScan?: boolean;
  /** The service with the list of assets takes connections and never answers. */
  silentAssetList?: boolean;
  ignoreTerminate?: boolean;
  /** Ends at once and saves nothing when it is told to end, as every program does on Windows. */
  diesOfTerminate?: boolean;
  /** Needs this much longer to save the wallet. */
  saveMs?: number;
}

/**
 * "silent" takes connections and never answers, "down" cuts them. "loses-replies" takes a transaction and
 * cuts the connection before it says so; all else works.
 */
export type NodeTrouble = "silent" | "down" | "loses-replies";
