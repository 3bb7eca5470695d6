import { isAnswered } from "../../request-errors.js";
import { safeQuote } from "../pending/answers.js";

const ADVICE = "If this keeps happening, choose a different server in Settings.";

/** Why the wallet could not update, for the user. The words of servers and of the system go to the log. */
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

/** Of the wallet's own code. */
function isFault(error: unknown): boolean {
  return (
    !(error instanceof Error) ||
    [TypeError, RangeError, ReferenceError, SyntaxError].some((fault) => error instanceof fault)
  );
}

/** Of a socket, by the names that the system and its encryption give them. */
function isSystemError(error: unknown): boolean {
  const { code } = error as { code?: unknown };
  return typeof code === "string" && /^E[A-Z]/.test(code);
}
