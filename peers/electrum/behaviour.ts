/** What becomes of a payment that is broadcast. */
export interface BroadcastBehaviour {
  /** Whether the network gets it. */
  takes: boolean;
  /**
   * Whether the sender is told that it did, gets no answer, loses the connection, or reads these words as
   * those of a node. The server's own troubles are `errors`.
   */
  then: "answer" | "silence" | "cut" | { refuse: string };
}

/** How a server is to misbehave, until it is told otherwise. */
export interface ElectrumBehaviour {
  /** Every message leaves this much later. Answers overlap, as they do over a long line. */
  answerAfterMs?: number;
  /** "silent" takes new connections and says nothing, not even in the TLS handshake; "refused" cuts them. */
  connections?: "silent" | "refused";
  /** Cuts connections beyond this many at a time. */
  maxConnections?: number;
  /** Its line to each client carries no more. */
  bytesPerSecond?: number;
  /** Clients get an answer to their greeting, and to all else silence, a cut or these words. */
  greetsOnly?: "silence" | "cut" | { refuse: string };
  /** The methods that it refuses, each with its words. */
  errors?: Record<string, string>;
  /** The methods that it never answers. */
  silentMethods?: string[];
  /** The subscriptions of which it never tells any news. */
  untoldNews?: string[];
  broadcast?: BroadcastBehaviour;
  /** Lists coins as if nothing waited in the mempool, while the histories know better. */
  coinsBehind?: boolean;
  /** Changes what it answers, by method: what a liar says of a coin's value or of a transaction. */
  lies?: Record<string, (result: unknown, params: unknown[]) => unknown>;
  /** Slows down and cuts off whoever asks too much, as public servers do. */
  throttles?: boolean;
}
