// The coins that pending payments hold or create, and those that a new payment must spend.
import type { CoinEntry, Outpoint, PendingRecord } from "../model.js";
import { isConfirmedCoin, outpointKey } from "../tx/coin.js";
import { isLive, isRetired, isUntaken } from "./standing.js";

/**
 * The listed coins, and those that live payments create: the wallet made these payments, so it knows their change
 * before any server lists it. If one of a payment's coins is gone, the payment may never be made.
 */
export function withNewCoins(
  listed: readonly CoinEntry[],
  { pending, unsettled }: Record<"pending" | "unsettled", readonly PendingRecord[]>,
  createdBy: (record: PendingRecord) => CoinEntry[],
): CoinEntry[] {
  const known = keysOf(listed);
  const spent = keysOf(unsettled.flatMap(({ inputs }) => inputs));
  const created: CoinEntry[] = [];
  let waiting = pending.filter(isLive);
  // A payment can spend the change of one that comes later in the list.
  for (;;) {
    const next = waiting.find(({ inputs }) => inputs.every((coin) => known.has(outpointKey(coin))));
    if (!next) return [...listed, ...created];
    waiting = waiting.filter((record) => record !== next);
    for (const coin of createdBy(next)) {
      const key = outpointKey(coin);
      if (known.has(key) || spent.has(key)) continue;
      known.add(key);
      created.push(coin);
    }
  }
}

/** The coins that are left once the live payments are made. */
export function withoutSpentCoins(
  coins: readonly CoinEntry[],
  records: readonly PendingRecord[],
): CoinEntry[] {
  const held = keysOf(records.filter(isLive).flatMap(({ inputs }) => inputs));
  return coins.filter((coin) => !held.has(outpointKey(coin)));
}

/** The coins that no live payment holds. */
export function spendableUtxos(
  coins: readonly CoinEntry[],
  records: readonly PendingRecord[],
): CoinEntry[] {
  const untaken = new Set(records.filter(isUntaken).map(({ txid }) => txid));
  return withoutSpentCoins(coins, records).filter(({ txid }) => !untaken.has(txid));
}

/** The live payments that spend any of these coins, or create one and haven't reached a server. */
export function recordsHolding(
  coins: readonly Outpoint[],
  records: readonly PendingRecord[],
): PendingRecord[] {
  const keys = keysOf(coins);
  const sources = new Set(coins.map(({ txid }) => txid));
  return records.filter(
    (record) =>
      (isLive(record) && record.inputs.some((coin) => keys.has(outpointKey(coin)))) ||
      (isUntaken(record) && sources.has(record.txid)),
  );
}

export function hasListedCoin(record: PendingRecord, utxos: readonly Outpoint[]): boolean {
  return needsAny(record, keysOf(utxos));
}

/**
 * One coin of each payment that the wallet no longer sends. If the new payment spends it, only one of the
 * two can ever go through.
 */
export function requiredCoins(
  spendable: readonly CoinEntry[],
  records: readonly PendingRecord[],
): CoinEntry[] {
  const byKey = new Map(spendable.map((coin) => [outpointKey(coin), coin]));
  const chosen = new Set<CoinEntry>();
  for (const record of records.filter(isRetired)) {
    const own = coinsNeeded(record)
      .map((coin) => byKey.get(outpointKey(coin)))
      .filter((coin) => coin !== undefined);
    if (own.some((coin) => chosen.has(coin))) continue;
    // If an unconfirmed coin disappeared, the new payment would fail with it.
    const confirmed = own.filter(isConfirmedCoin);
    const [first, ...others] = confirmed.length ? confirmed : own;
    if (!first) continue;
    chosen.add(others.reduce((best, coin) => (coin.valueSat > best.valueSat ? coin : best), first));
  }
  return [...chosen];
}

export function keysOf(coins: readonly Outpoint[]): Set<string> {
  return new Set(coins.map(outpointKey));
}

/**
 * The coins without which a payment can't be made: its own, and those that the unconfirmed transactions before it
 * spend.
 */
export function coinsNeeded({ inputs, parents }: PendingRecord): Outpoint[] {
  return [...inputs, ...parents.flatMap(({ spends }) => spends)];
}

export function needsAny(record: PendingRecord, keys: ReadonlySet<string>): boolean {
  return coinsNeeded(record).some((coin) => keys.has(outpointKey(coin)));
}
