import type { HttpFailure } from "../http-failure.js";

/** How a node is to misbehave, until it is told otherwise. */
export interface NodeBehaviour {
  /** Every request ends so. */
  fails?: HttpFailure;
  /** Requests end so, by path ("/getblocks.bin") or by the method of a JSON-RPC call ("get_info"). */
  failing?: Record<string, HttpFailure>;
  /** Answers leave this much later, by path or method. */
  delaysMs?: Record<string, number>;
  /** What becomes of a payment: whether the network gets it, and how its sender's request ends. */
  payments?: { takes: boolean; then: "answer" | HttpFailure };
  /** Hands out this many blocks at a time, so that a short chain takes several requests. */
  blocksPerReply?: number;
  /** Serves a chain that has nothing to do with the private one. */
  servesOtherChain?: boolean;
}

export const REAL_WALLET_PROGRAM = "/usr/bin/monero-wallet-rpc";

/** How the wallet program is to misbehave, until it is told otherwise. */
export interface ProgramBehaviour {
  /** Never listens where it should. */
  neverReady?: boolean;
  ignoresTerminate?: boolean;
  /** Reads its command line as Latin-1 and names files in UTF-8, as the real one does on a Western Windows. */
  readsCodePage?: boolean;
  /** Its replies don't tell which call they belong to. */
  leavesOutId?: boolean;
  /** Does what these methods ask, and cuts the line. */
  losesReplyTo?: string[];
  /** Calls are begun this much later, by method. */
  delaysMs?: Record<string, number>;
}
