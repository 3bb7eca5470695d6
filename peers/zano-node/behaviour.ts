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
  /**
   * Each refresh takes at least this long, and no request is answered meanwhile. It asks the node for blocks again and
   * again, and ends early if that says BUSY.
   */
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
}

/**
 * "silent" accepts connections and never replies, "down" closes them. "stalls" breaks off in the middle of its next
 * reply with blocks, and is silent from then on. "loses-replies" accepts a transaction but closes the connection before
 * it says so; everything else works. "refuses-programs" serves no blocks to wallet programs, because it takes them for
 * outdated ones.
 */
export type NodeTrouble =
  "silent" | "down" | "stalls" | "loses-replies" | "refuses-programs" | NodeOpinion;

export interface NodeOpinion {
  /**
   * The reason that the node gives for refusing every JSON-RPC call and every payment. A real one can write anything
   * there.
   */
  says?: string;
  /** The node is behind: it knows only this many blocks. */
  endsAt?: number;
}
