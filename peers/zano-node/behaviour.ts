/** How a wallet program misbehaves. These times are real ones, whatever the network's speed. */
export interface WalletBehaviour {
  /** Accepts every request and never replies. */
  silent?: boolean;
  /** Does what it was asked, but replies only after this time. */
  answerAfterMs?: number;
  /** Replies with this instead of doing what it was asked. */
  answerWith?: "web-page" | "server-error";
  /** Closes the connection of a `transfer` or a `register_alias`, before or after paying. */
  cutTransfer?: "unpaid" | "paid";
  /** Pays when it gets a `transfer`, but never replies. */
  holdTransfer?: boolean;
  /** Each refresh takes at least this long, and no request is answered meanwhile. */
  scanMs?: number;
  /** Crashes with a segmentation fault in the middle of the next refresh. */
  crashInScan?: boolean;
  /** The server of the asset list accepts connections and never replies. */
  silentAssetList?: boolean;
  ignoreTerminate?: boolean;
  /** Ends at once without saving when it's told to end, as every program does on Windows. */
  diesOfTerminate?: boolean;
  /** Takes this much longer to save the wallet. */
  saveMs?: number;
  /** Crashes with a segmentation fault just before it saves the wallet. */
  crashInSave?: boolean;
  /** The wallet's disk is full: the first attempt to save fails, and the next one crashes the program. */
  diskFull?: boolean;
  /** Its node refuses it. Set by the node itself. */
  isRefused?: boolean;
  /** Its node refuses to help with payments, for this reason. Set by the node itself. */
  nodeSays?: string;
}

/**
 * "silent" accepts connections and never replies, "down" closes them. "loses-replies" accepts a transaction
 * but closes the connection before it says so; everything else works. "refuses-programs" serves no blocks to wallet
 * programs, because it takes them for outdated ones. With `says`, the node gives this text as the reason for refusing
 * every JSON-RPC call and every payment; a real one can write anything there.
 */
export type NodeTrouble =
  "silent" | "down" | "loses-replies" | "refuses-programs" | { says: string };
