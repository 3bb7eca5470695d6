import type { HttpFailure } from "../http-failure.js";

/** How a node misbehaves. */
export interface NodeBehaviour {
  /** How every request fails. */
  fails?: HttpFailure;
  /** How requests fail, by path ("/getblocks.bin") or by the method of a JSON-RPC call ("get_info"). */
  failing?: Record<string, HttpFailure>;
  /** Delays replies by this much, by path or method. */
  delaysMs?: Record<string, number>;
  /** What happens to a payment: whether it reaches the network, and how its sender's request ends. */
  payments?: { takes: boolean; then: "answer" | HttpFailure };
  /** Hands out this many blocks at a time, so that a short chain takes several requests. */
  blocksPerReply?: number;
  /** Serves a chain that has nothing to do with the private one. */
  servesOtherChain?: boolean;
  /** Serves the chain of the node at this address. */
  servesChainOf?: string;
  /** The height that the network's chain has, according to the node. */
  claimsHeight?: number;
  /** A hard fork has happened at this height: from there on, no wallet program of today can read the blocks. */
  forksAt?: number;
}

/** How the wallet program misbehaves. */
export interface ProgramBehaviour {
  /** Never listens on the port that it was given. */
  neverReady?: boolean;
  ignoresTerminate?: boolean;
  /** Reads its command line as Latin-1 and names files in UTF-8, as the real one does on Western Windows. */
  readsCodePage?: boolean;
  /** Replies without the id of the call. */
  leavesOutId?: boolean;
  /** Carries out these methods, but closes the connection instead of replying. */
  losesReplyTo?: string[];
  /** Delays the start of calls by this much, by method. */
  delaysMs?: Record<string, number>;
}
