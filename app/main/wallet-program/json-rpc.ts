// Reads a wallet program's reply to a call.
import type { JsonRpcReply } from "../../contract/records/wallet-program.js";
import { QuotedError } from "../request-errors.js";
import { parseJsonExactIntegers } from "./exact-json.js";
import { isJsonRpcAnswer } from "./send-outcome.js";

const REFUSED_TEXT =
  "The wallet program reported an error. Try again in a few minutes. If it happens again, choose another node in Settings.";

/** Returns the whole reply. Throws a `QuotedError` for an error from the wallet itself. */
export function readJsonRpcReply(method: string, status: number, text: string): JsonRpcReply {
  const reply = parseReply(text);
  if (status < 200 || status > 299) {
    throw new QuotedError(`HTTP ${status}: ${JSON.stringify(reply)}`, REFUSED_TEXT);
  }
  // Neither a success nor a refusal: a payment may have gone out.
  if (!isJsonRpcAnswer(reply)) {
    throw new Error(`${method}: the reply was not a JSON-RPC answer`);
  }
  const { error } = reply as { error?: { message?: string; code?: number } };
  if (error) {
    throw new QuotedError(error.message || JSON.stringify(error), REFUSED_TEXT, error.code);
  }
  return reply as JsonRpcReply;
}

/** The wallet program's own error code; undefined for an error that isn't the program's. */
export function refusalCodeOf(error: unknown): number | undefined {
  return error instanceof QuotedError ? error.refusalCode : undefined;
}

function parseReply(text: string): unknown {
  try {
    return parseJsonExactIntegers(text);
  } catch {
    return {};
  }
}
