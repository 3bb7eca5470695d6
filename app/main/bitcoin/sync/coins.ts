// The coins that a server lists on the wallet's addresses.
import type {
  AddressEntry,
  ChainIndex,
  CoinEntry,
  DiscoveredAccount,
  HistoryEntry,
} from "../model.js";
import { NO_COIN_TXID } from "../raw-transaction.js";
import { badAnswer, type ListedCoin } from "./answers.js";
import type { ServerReader } from "./server-reader.js";

/** The coin lists that agree with an address's history. Each is valid as long as its history. */
export type KnownCoins = WeakMap<readonly HistoryEntry[], ListedCoin[]>;

export async function fetchUtxos(
  reader: ServerReader,
  accounts: readonly DiscoveredAccount[],
  known: KnownCoins,
): Promise<CoinEntry[]> {
  const places = accounts.flatMap(({ purpose, account, receive, change }) =>
    [receive, change].flatMap(({ entries }, chain) =>
      entries.map((entry) => ({ entry, purpose, account, chain: chain as ChainIndex })),
    ),
  );
  const used = places.filter(({ entry }) => entry.used);
  const lists = await Promise.all(used.map(({ entry }) => coinsOn(entry, reader, known)));

  const listed = new Set<string>();
  return used.flatMap(({ entry, purpose, account, chain }, at) =>
    lists[at]!.map((coin) => {
      const key = `${coin.txid}:${coin.vout}`;
      // A coin that is listed twice would count twice in the balance and be offered twice to a payment.
      if (listed.has(key)) {
        throw badAnswer("The server sent a list of coins that names one coin twice");
      }
      listed.add(key);
      const { address, path, script, redeemScript, index } = entry;
      return { ...coin, address, path, script, redeemScript, purpose, account, chain, index };
    }),
  );
}

async function coinsOn(
  entry: AddressEntry,
  reader: ServerReader,
  known: KnownCoins,
): Promise<ListedCoin[]> {
  const { history, scriptHash } = entry;
  const knownCoins = known.get(history);
  if (knownCoins) return knownCoins;

  const { unspent, isDecided } = await deriveCoins(entry, reader);
  const coins = isDecided ? [] : await markRewards(await reader.coins(scriptHash), reader);
  // A list can lag behind the history. Then it isn't cached, but requested again.
  if (isSameList(coins, unspent)) known.set(history, coins);
  return coins;
}

function markRewards(coins: readonly ListedCoin[], reader: ServerReader): Promise<ListedCoin[]> {
  return Promise.all(
    coins.map(async (coin) => {
      const { inputs } = await reader.transaction(coin.txid);
      return inputs[0]?.txid === NO_COIN_TXID ? { ...coin, isReward: true } : coin;
    }),
  );
}

/**
 * Works out what the address's own transactions leave on it. If blocks have spent everything, there is
 * nothing left to ask the server.
 */
async function deriveCoins(
  { script, history }: AddressEntry,
  reader: ServerReader,
): Promise<{ unspent: ListedCoin[]; isDecided: boolean }> {
  const scriptHex = Buffer.from(script).toString("hex");
  const received: ListedCoin[] = [];
  const spentAt = new Map<string, number>();
  for (const { tx_hash: txid, height } of history) {
    let transaction = await reader.transaction(txid);
    const paysHere = transaction.outputs.some((output) => output.scriptHex === scriptHex);
    // It may have been read for another address, before this one was known.
    if (transaction.isShortened && !paysHere) transaction = await reader.transactionAgain(txid);
    const { inputs, outputs } = transaction;
    for (const input of inputs) spentAt.set(`${input.txid}:${input.vout}`, height);
    for (const [vout, output] of outputs.entries()) {
      if (output.scriptHex !== scriptHex) continue;
      received.push({ txid, vout, valueSat: output.valueSat, height });
    }
  }
  const spendHeight = ({ txid, vout }: ListedCoin) => spentAt.get(`${txid}:${vout}`);
  return {
    unspent: received.filter((coin) => spendHeight(coin) === undefined),
    isDecided: received.length > 0 && received.every((coin) => (spendHeight(coin) ?? 0) > 0),
  };
}

function isSameList(one: readonly ListedCoin[], other: readonly ListedCoin[]): boolean {
  const describe = (coins: readonly ListedCoin[]) =>
    coins
      // Histories mark unconfirmed parents, coin lists don't.
      .map(({ txid, vout, valueSat, height }) => [txid, vout, valueSat, Math.max(0, height)].join())
      .sort()
      .join(";");
  return describe(one) === describe(other);
}
