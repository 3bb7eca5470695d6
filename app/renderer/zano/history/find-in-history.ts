import { currentSession } from "../state.js";
import { fetchRecentTxs, getNextOffset } from "./recent-txs.js";

const BATCH_SIZE = 100;

/**
 * Answers which of the transactions are the open wallet's, in whatever history a user has. Fails when the
 * wallet program doesn't answer, and when the wallet is left meanwhile.
 */
export async function findInHistory(txHashes: string[]): Promise<string[]> {
  const isCurrent = currentSession();
  const wanted = new Set(txHashes);
  const found: string[] = [];
  for (let offset = 0, total = Infinity; wanted.size && offset < total;) {
    const batch = { offset, count: BATCH_SIZE, withMined: true };
    const answer = await fetchRecentTxs(batch);
    if (!isCurrent()) throw new Error("The wallet was left");
    const { transfers = [], total_transfers } = answer;
    if (!transfers.length) break;
    for (const { tx_hash = "" } of transfers) if (wanted.delete(tx_hash)) found.push(tx_hash);
    offset = getNextOffset(answer, offset, BATCH_SIZE);
    total = total_transfers ?? total;
  }
  return found;
}
