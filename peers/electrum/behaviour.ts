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
  /** Its name, its banner, and the end of every error: a server can write anything there. */
  says?: string;
  /** Falsifies results, by method, as a dishonest server might with a coin's value or a transaction. */
  lies?: Record<string, (result: unknown, params: unknown[]) => unknown>;
  /**
   * Slows down and then disconnects clients that ask too much, as ElectrumX does. It counts by network address,
   * whatever the connection.
   */
  throttles?: boolean;
  /** How long after a change the server reads the mempool. Only then do histories and notifications tell it. */
  readsMempoolAfterMs?: number;
  /**
   * How long small messages wait for others to fill a packet. One change's notifications for several addresses
   * can come so far apart.
   */
  packetPauseMs?: number;
  /** An address with so many confirmed transactions gets an error for its history, and null as its new status. */
  tooLongHistory?: number;
  /** That error's text. Some public servers list 500 transactions and say "Too many history entries". */
  tooLongError?: string;
  /** Says -1 for every fee rate, as long as the node has seen too few payments. */
  knowsNoFees?: boolean;
}

/** The habits of every server, with short waits. */
export const USUAL_MANNERS = {
  readsMempoolAfterMs: 50,
  packetPauseMs: 20,
  tooLongHistory: 10_101,
} satisfies ElectrumBehaviour;

/** ElectrumX 1.20 with its default settings. */
export const ELECTRUMX_MANNERS = {
  ...USUAL_MANNERS,
  throttles: true,
  readsMempoolAfterMs: 5_000,
  packetPauseMs: 1_000,
} satisfies ElectrumBehaviour;
