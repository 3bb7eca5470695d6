// Finds the transactions that others have replaced. Servers report a replacement address by address, so for a few
// seconds they can list both, although only one of the two can be true.
import type { HistoryItem, TxCache } from "../model.js";
import { NO_COIN_TXID } from "../raw-transaction.js";
import { outpointKey } from "../tx/coin.js";
import type { OwnTransactions } from "./own-transactions.js";

export function findReplaced(
  history: readonly HistoryItem[],
  transactions: OwnTransactions,
): ReadonlySet<string> {
  const replaced = new Set<string>();
  const spent = new Set<string>();
  for (const { txid } of findRivals(history, transactions).sort(compareRivals)) {
    const coins = transactions.get(txid)!.inputs.map(outpointKey);
    if (coins.some((coin) => spent.has(coin))) replaced.add(txid);
    else for (const coin of coins) spent.add(coin);
  }
  // Sets are iterated up to their last entry, even if it was added meanwhile.
  for (const parent of replaced) {
    for (const [txid, { inputs }] of transactions) {
      if (inputs.some((input) => input.txid === parent)) replaced.add(txid);
    }
  }
  return replaced;
}

/** The transactions that spend a coin that another one spends, too. */
function findRivals(history: readonly HistoryItem[], transactions: OwnTransactions): HistoryItem[] {
  const spenders = new Map<string, string>();
  const rivals = new Set<string>();
  for (const [txid, { inputs }] of transactions) {
    for (const input of inputs) {
      if (input.txid === NO_COIN_TXID) continue;
      const coin = outpointKey(input);
      const other = spenders.get(coin);
      if (other) rivals.add(txid).add(other);
      else spenders.set(coin, txid);
    }
  }
  return rivals.size > 0 ? history.filter(({ txid }) => rivals.has(txid)) : [];
}

/**
 * A confirmed transaction comes first. Otherwise, it is the one that leaves the wallet with less: a replacement
 * pays a higher fee, and money that isn't there must not be shown.
 */
function compareRivals(one: HistoryItem, other: HistoryItem): number {
  const [isConfirmed, isOtherConfirmed] = [one, other].map(({ height }) => height > 0);
  if (isConfirmed !== isOtherConfirmed) return isConfirmed ? -1 : 1;
  if (one.deltaSat === other.deltaSat) return 0;
  return one.deltaSat < other.deltaSat ? -1 : 1;
}

/**
 * The earlier versions of each payment, by its id. Servers forget a transaction as soon as its sender has replaced it,
 * usually to raise the fee.
 */
export function findEarlierVersions(
  history: readonly HistoryItem[],
  txCache: TxCache,
): ReadonlyMap<string, string[]> {
  const listed = new Set(history.map(({ txid }) => txid));
  const forgotten = new Map<string, string[]>();
  for (const [txid, { inputs }] of txCache) {
    if (listed.has(txid)) continue;
    for (const input of inputs) {
      if (input.txid === NO_COIN_TXID) continue;
      const coin = outpointKey(input);
      forgotten.set(coin, [...(forgotten.get(coin) ?? []), txid]);
    }
  }
  const versions = new Map<string, string[]>();
  for (const { txid, direction, paidScript } of history) {
    const inputs = txCache.get(txid)?.inputs ?? [];
    const rivals = new Set(inputs.flatMap((input) => forgotten.get(outpointKey(input)) ?? []));
    // The wallet may have spent the coin for something else.
    const isSamePayment = (rival: string) =>
      direction === "in" ||
      txCache.get(rival)!.outputs.some(({ scriptHex }) => scriptHex === paidScript);
    const earlier = [...rivals].filter(isSamePayment);
    if (earlier.length > 0) versions.set(txid, earlier);
  }
  return versions;
}
