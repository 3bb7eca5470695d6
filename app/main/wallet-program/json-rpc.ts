// What a wallet program's answer to a call amounts to.
import type { JsonRpcReply } from "../../contract/records/wallet-program.js";
import { answeredError } from "../request-errors.js";
import { parseJsonExactIntegers } from "./exact-json.js";
import { isJsonRpcAnswer } from "./send-outcome.js";

/** Answers the whole reply. An error of the wallet's own is marked as answered. */
export function readJsonRpcReply(method: string, status: number, text: string): JsonRpcReply {
  const reply = parseReply(text);
  if (status < 200 || status > 299) {
    throw answeredError(`HTTP ${status}: ${JSON.stringify(reply)}`);
  }
  // Neither yes nor no: a payment may have gone out.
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

/** The number that the wallet program gives its error; undefined for a failure that isn't its own. */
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
