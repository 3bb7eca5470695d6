import type { HttpFailure } from "../http-failure.js";

/** How an endpoint fails a request that it has read. */
export type Failure =
  | HttpFailure
  /** An error message inside HTTP 200. */
  | { error: string; code?: number; data?: unknown };

/** What happens to a payment that is broadcast through an endpoint. */
export interface BroadcastBehaviour {
  /** Whether it reaches the network. */
  takes: boolean;
  /** What the sender gets: the usual reply, another result in place of the hash, or a failure. */
  then: "answer" | { result: unknown } | Failure;
}

/** How an endpoint misbehaves. */
export interface EndpointBehaviour {
  /** Delays every reply by this much. */
  answerAfterMs?: number;
  /** The chain that it claims to serve. */
  chainId?: number;
  /** How every request fails. */
  fails?: Failure;
  /** How requests of these methods fail. */
  failing?: Record<string, Failure>;
  broadcast?: BroadcastBehaviour;
  /** The last block that it received. It answers as of that block, and doesn't pass payments on. */
  stuckAt?: number;
  /** Has receipts only for this many of the last blocks. */
  keptReceipts?: number;
  /** Falsifies results, by method. */
  lies?: Record<string, (result: unknown, params: unknown[]) => unknown>;
}
