import type { HttpFailure } from "../http-failure.js";

/** How an endpoint lets a request down, once it has read it. */
export type Failure =
  | HttpFailure
  /** A refusal in words, inside HTTP 200. */
  | { error: string; code?: number; data?: unknown };

/** What becomes of a payment that is broadcast through an endpoint. */
export interface BroadcastBehaviour {
  /** Whether the network gets it. */
  takes: boolean;
  /** What the sender is told: that it did, another text in the hash's place, or nothing good. */
  then: "answer" | { result: unknown } | Failure;
}

/** How an endpoint is to misbehave, until it is told otherwise. */
export interface EndpointBehaviour {
  /** Every answer leaves this much later. */
  answerAfterMs?: number;
  /** Serves another chain, as far as it says. */
  chainId?: number;
  /** Every request ends so. */
  fails?: Failure;
  /** Requests of these methods end so. */
  failing?: Record<string, Failure>;
  broadcast?: BroadcastBehaviour;
  /** The last block that it got. It answers as of that one, and payments handed to it go no further. */
  stuckAt?: number;
  /** Changes what it answers, by method. */
  lies?: Record<string, (result: unknown, params: unknown[]) => unknown>;
}
