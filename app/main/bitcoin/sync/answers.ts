// Reads a server's answers about an address. An answer that can't be right is never taken for a harmless
// one: a malformed history doesn't mean that the address is unused.
import type { CoinEntry, HistoryEntry } from "../model.js";

/** A coin as the server lists it, with its transaction's id in the wallet's format. */
export type ListedCoin = Pick<CoinEntry, "txid" | "vout" | "valueSat" | "height" | "isReward">;

/** The sentence is shown to the user. */
export function badAnswer(sentence: string): Error & { code: "bad-answer" } {
  return Object.assign(new Error(sentence), { code: "bad-answer" as const });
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
    if (!isObject(entry)) throw badAnswer("The server sent a history entry that is not one");
    return { ...(entry as unknown as HistoryEntry), tx_hash: normalizeTxid(entry.tx_hash) };
  });
}

export function readCoins(answer: unknown): ListedCoin[] {
  if (!Array.isArray(answer)) {
    throw badAnswer("The server sent something that is not a list of coins");
  }
  return (answer as unknown[]).map((coin) => {
    if (!isObject(coin)) throw badAnswer("The server sent a coin that is not one");
    const { tx_hash, tx_pos, value, height } = coin;
    if (!isCount(tx_pos)) {
      throw badAnswer("The server sent a coin whose position in its transaction is not one");
    }
    if (!isCount(value)) throw badAnswer("The server sent a coin whose amount is not one");
    const txid = normalizeTxid(tx_hash);
    return { txid, vout: tx_pos, valueSat: BigInt(value), height: height as number };
  });
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null;
}

function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}
