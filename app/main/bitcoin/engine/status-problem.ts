import { isAnswered } from "../../request-errors.js";
import { safeQuote } from "../pending/answers.js";

const ADVICE = "If this keeps happening, choose a different server in Settings.";

/**
 * Tells the user why the wallet could not update. The words of servers and of the system only go to the
 * log.
 */
export function statusProblem(error: unknown): string {
  const { message } = error as Error;
  if (isAnswered(error)) {
    console.warn(
      "[btc] a server answered a request with an error; the server's words:",
      safeQuote(message),
    );
    return `The server answered a request with an error, so the wallet could not update. ${ADVICE}`;
  }
  if (isFault(error)) {
    console.error("[btc] the wallet could not update:", error);
    return `The wallet could not update. ${ADVICE}`;
  }
  if (isSystemError(error)) {
    console.warn("[btc] the connection to the server ended:", message);
    return "Electrum connection closed";
  }
  return message;
}

/** Whether the wallet's own code is at fault. */
function isFault(error: unknown): boolean {
  return (
    !(error instanceof Error) ||
    [TypeError, RangeError, ReferenceError, SyntaxError].some((fault) => error instanceof fault)
  );
}

/** Whether a socket failed, which the error codes of the system and of TLS show. */
function isSystemError(error: unknown): boolean {
  const { code } = error as { code?: unknown };
  return typeof code === "string" && /^E[A-Z]/.test(code);
}
