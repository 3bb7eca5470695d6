/*
 * Asks one server for a transaction by its id and sorts the outcome into three. Only a reply that
 * parses to that same id counts as held, and a request without an answer settles nothing.
 */
import { isAnswered } from "../../request-errors.js";
import type { ElectrumRequests } from "../model.js";
import { describeAnswer } from "../pending/answers.js";
import { parseRawTx } from "../tx/parse.js";

export async function askWhetherHeld(
  server: ElectrumRequests,
  txid: string,
): Promise<"held" | "missing" | "unknown"> {
  let reply: unknown;
  try {
    reply = await server.request("blockchain.transaction.get", [txid]);
  } catch (error) {
    if (!isAnswered(error)) return "unknown";
    // A server that is busy has said nothing about the payment.
    const { code } = describeAnswer((error as Error).message);
    return code === "server-trouble" ? "unknown" : "missing";
  }
  return isTransaction(reply, txid) ? "held" : "missing";
}

function isTransaction(hex: unknown, txid: string): boolean {
  try {
    return parseRawTx(hex).txid === txid;
  } catch {
    // A reply that can't be parsed doesn't show the payment, so it counts as missing.
    return false;
  }
}
