// Reads a wallet program's reply to a call.
import type { JsonRpcReply } from "../../contract/records/wallet-program.js";
import { answeredError } from "../request-errors.js";
import { parseJsonExactIntegers } from "./exact-json.js";
import { isJsonRpcAnswer } from "./send-outcome.js";

/** Returns the whole reply. An error from the wallet itself is marked as answered. */
export function readJsonRpcReply(method: string, status: number, text: string): JsonRpcReply {
  const reply = parseReply(text);
  if (status < 200 || status > 299) {
    throw answeredError(`HTTP ${status}: ${JSON.stringify(reply)}`);
  }
  // Neither a success nor a refusal: a payment may have gone out.
  if (!isJsonRpcAnswer(reply)) {
    throw new Error(`${method}: the reply was not a JSON-RPC answer`);
  }
  const { error } = reply as { error?: { message?: string; code?: number } };
  if (error) {
    const refusal = answeredError(error.message || JSON.stringify(error));
    throw Object.assign(refusal, { refusalCode: error.code });
  }
  return reply as JsonRpcReply;
}

/** The wallet program's own error code; undefined for an error that isn't the program's. */
export function refusalCodeOf(error: unknown): number | undefined {
  return (error as { refusalCode?: number } | null | undefined)?.refusalCode;
}

function parseReply(text: string): unknown {
  try {
    return parseJsonExactIntegers(text);
  } catch {
    return {};
  }
}
