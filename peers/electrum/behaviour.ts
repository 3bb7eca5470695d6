/** What happens to a payment that is broadcast. */
export interface BroadcastBehaviour {
  /** Whether it reaches the network. */
  takes: boolean;
  /**
   * What the sender gets: the usual reply, no reply, a closed connection, or this text as a node's refusal.
   * The server's own errors belong in `errors`.
   */
  then: "answer" | "silence" | "cut" | { refuse: string };
}

/** How a server misbehaves. */
export interface ElectrumBehaviour {
  /** Delays every message by this much. Replies still overlap, as they do over a slow network. */
  answerAfterMs?: number;
  /** "silent" accepts connections but says nothing, not even in the TLS handshake; "refused" closes them. */
  connections?: "silent" | "refused";
  /** Closes connections beyond this many at a time. */
  maxConnections?: number;
  /** The bandwidth to each client. */
  bytesPerSecond?: number;
  /** Only the greeting gets an answer. Any other request gets no reply, a closed connection or this error. */
  greetsOnly?: "silence" | "cut" | { refuse: string };
  /** The methods that it refuses, with the error message of each. */
  errors?: Record<string, string>;
  /** The methods that it never answers. */
  silentMethods?: string[];
  /** The subscriptions for which it never sends a notification. */
  untoldNews?: string[];
  /** Has had no news since this block, and passes nothing on. */
  stoppedAt?: number;
  broadcast?: BroadcastBehaviour;
  /** Falsifies results, by method, as a dishonest server might with a coin's value or a transaction. */
  lies?: Record<string, (result: unknown, params: unknown[]) => unknown>;
  /** Slows down and then disconnects clients that ask too much, as public servers do. */
  throttles?: boolean;
}
