import { readHistory } from "./recent-txs.js";

/**
 * Returns which of the transactions belong to the open wallet, whatever the history's filters. Throws if
 * the wallet program doesn't answer, or if the wallet is left meanwhile.
 */
export async function findInHistory(txHashes: string[]): Promise<string[]> {
  const wanted = new Set(txHashes);
  const found: string[] = [];
  if (!wanted.size) return found;
  for await (const transfers of readHistory({ withMined: true })) {
    for (const { tx_hash = "" } of transfers) if (wanted.delete(tx_hash)) found.push(tx_hash);
    if (!wanted.size) break;
  }
  return found;
}
