// Reads a server's answers about an address. An answer that can't be right is never taken for a harmless
// one: a malformed history doesn't mean that the address is unused.
import { isAnswered } from "../../request-errors.js";
import type { HistoryEntry } from "../model.js";

const TOO_LONG = /history.*(too (large|long|big)|exceed)|too many history/i;

/** The sentence is shown to the user. */
export function badAnswer(sentence: string): Error & { code: "bad-answer" } {
  return Object.assign(new Error(sentence), { code: "bad-answer" as const });
}

/** Whether an address has more transactions than the server lists. */
export function isTooLongHistory(error: unknown): boolean {
  return isAnswered(error) && TOO_LONG.test((error as Error).message);
}

/** Brings ids into one form, since coins and payments are compared by them. */
function normalizeTxid(value: unknown): string {
  const txid = typeof value === "string" ? value.toLowerCase() : "";
  if (/^[0-9a-f]{64}$/.test(txid)) return txid;
  throw badAnswer("The server sent a transaction id that is not one");
}

export function readHistory(answer: unknown): HistoryEntry[] {
  if (!Array.isArray(answer)) {
    throw badAnswer("The server sent something that is not the history of an address");
  }
  return (answer as unknown[]).map((entry) => {
    if (typeof entry !== "object" || entry === null) {
      throw badAnswer("The server sent a history entry that is not one");
    }
    const known = entry as HistoryEntry;
    return { ...known, tx_hash: normalizeTxid(known.tx_hash) };
  });
}
