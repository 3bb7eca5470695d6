// Distinguishes a payment that was refused from one whose reply was lost and that may have gone out.
/** Socket errors that mean that there was never a connection. */
const NEVER_SENT_CODES: ReadonlySet<string> = new Set([
  "ECONNREFUSED",
  "ENOTFOUND",
  "EHOSTUNREACH",
  "ENETUNREACH",
  "EAI_AGAIN",
]);
/**
 * The wallet's error when its node didn't reply. It's the same whether the node was unreachable before the
 * payment was built, or accepted the payment and the connection broke before its reply.
 */
const NODE_REPLY_LOST = /no[_ ]connection[_ ]to[_ ]daemon/i;

/** The error of a call that is refused before anything was sent. */
export function neverSentError(message: string): Error & { code: string } {
  return Object.assign(new Error(message), { code: "ECONNREFUSED" });
}

/**
 * False for an empty body or a web page with a 2xx status, which is neither a success nor a refusal by the wallet.
 */
export function isJsonRpcAnswer(body: unknown): boolean {
  if (typeof body !== "object" || body === null || Array.isArray(body)) return false;
  return Object.hasOwn(body, "result") || Object.hasOwn(body, "error");
}

interface SocketFailure {
  code?: unknown;
  /** What the system was asked to do when it failed. */
  syscall?: unknown;
  message?: string;
  rpcAnswered?: boolean;
  cause?: SocketFailure;
  /** One for each address that was tried. */
  errors?: SocketFailure[];
}

/**
 * Whether a payment may have gone out although no reply came back, from the wallet or from its node. When in
 * doubt, it may: a sent payment reported as failed may be paid twice, the reverse only costs a look at the history.
 */
export function replyWasLost(error: unknown): boolean {
  const failure = error as SocketFailure | null | undefined;
  if (!failure) return false;
  if (failure.rpcAnswered) return NODE_REPLY_LOST.test(failure.message ?? "");
  const attempts = [failure, failure.cause, ...(failure.cause?.errors ?? [])];
  // A lost network ends an open connection with the same codes as an attempt to connect.
  const calls = attempts.map((attempt) => attempt?.syscall);
  const wasConnected = calls.includes("read") || calls.includes("write");
  const codes = attempts.map((attempt) => attempt?.code).filter((code) => typeof code === "string");
  return wasConnected || codes.length === 0 || !codes.every((code) => NEVER_SENT_CODES.has(code));
}
