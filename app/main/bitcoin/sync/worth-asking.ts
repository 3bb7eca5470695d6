// Decides which addresses to ask a server about. Public servers count requests, and slow down after a thousand.
import { NETWORKS } from "../../../contract/networks.js";
import { DEFAULT_PURPOSE } from "../keys.js";
import type { ChainIndex, CoinEntry, DiscoveredAccount, Purpose } from "../model.js";
import { addressesOf } from "./discovery.js";

interface Contents {
  accounts: readonly DiscoveredAccount[];
  utxos: readonly CoinEntry[];
}

export interface AddressPlace {
  purpose: Purpose;
  account: number;
  chain: ChainIndex;
  index: number;
}

/** The script hash of the address that the user is shown. */
export function nextReceiveHash(accounts: readonly DiscoveredAccount[]): string | undefined {
  const own = accounts.find(({ purpose, account }) => purpose === DEFAULT_PURPOSE && account === 0);
  return own?.receive.entries[own.receive.nextIndex]?.scriptHash;
}

/** The addresses that wait for a payment, or for a block with one. */
export function findWaiting({ accounts }: Pick<Contents, "accounts">): Set<string> {
  const next = nextReceiveHash(accounts);
  const waiting = addressesOf(accounts).filter(({ history }) =>
    history.some(({ height }) => height <= 0),
  );
  return new Set([...(next ? [next] : []), ...waiting.map(({ scriptHash }) => scriptHash)]);
}

/** The addresses that decide what the wallet can spend. A payment in one of the last blocks can still disappear. */
export function findSpendable({ accounts, utxos }: Contents, tipHeight: number): Set<string> {
  const withCoins = new Set(utxos.map(({ address }) => address));
  const newestFinal = tipHeight - NETWORKS.bitcoin.settledAfterConfirmations;
  const spendable = addressesOf(accounts).filter(
    ({ address, history }) =>
      withCoins.has(address) || history.some(({ height }) => height > newestFinal),
  );
  // The newest addresses are the likeliest to have news.
  const newestFirst = spendable.map(({ scriptHash }) => scriptHash).toReversed();
  return new Set([...findWaiting({ accounts }), ...newestFirst]);
}

/**
 * The addresses that hardly anything pays, the latest used first. Change addresses that are behind the wallet were never
 * given out, and the addresses of its coins show its own payments to them. Unused accounts of the older address types
 * matter only once another program uses the phrase with them.
 */
export function findQuiet(
  { accounts, utxos }: Contents,
  places: ReadonlyMap<string, AddressPlace>,
  tipHeight: number,
): Set<string> {
  const spendable = findSpendable({ accounts, utxos }, tipHeight);
  const nextChange = new Map(
    accounts
      .filter(({ used }) => used)
      .map(({ purpose, account, change }) => [`${purpose}/${account}`, change.nextIndex]),
  );
  const isQuiet = (scriptHash: string, { purpose, account, chain, index }: AddressPlace) => {
    if (spendable.has(scriptHash)) return false;
    const next = nextChange.get(`${purpose}/${account}`);
    if (next === undefined && purpose !== DEFAULT_PURPOSE) return true;
    return chain === 1 && index < (next ?? Infinity);
  };
  const lastHeights = new Map(
    addressesOf(accounts).map(({ scriptHash, history }) => [
      scriptHash,
      history.reduce((last, { height }) => Math.max(last, height), 0),
    ]),
  );
  const lastHeight = (scriptHash: string) => lastHeights.get(scriptHash) ?? 0;
  const quiet = [...places].filter((place) => isQuiet(...place)).map(([scriptHash]) => scriptHash);
  return new Set(quiet.sort((one, other) => lastHeight(other) - lastHeight(one)));
}
