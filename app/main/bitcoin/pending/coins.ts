// The coins that pending payments hold, and those that a new payment must spend.
import type { CoinEntry, Outpoint, PendingRecord } from "../model.js";
import { isConfirmedCoin, outpointKey } from "../tx/coin.js";
import { isLive, isRetired } from "./standing.js";

/** All coins except those that live payments hold. */
export function spendableUtxos(
  utxos: readonly CoinEntry[],
  records: readonly PendingRecord[],
): CoinEntry[] {
  const held = keysOf(records.filter(isLive).flatMap(({ inputs }) => inputs));
  return utxos.filter((coin) => !held.has(outpointKey(coin)));
}

/** The live payments that spend any of these coins. */
export function recordsHolding(
  coins: readonly Outpoint[],
  records: readonly PendingRecord[],
): PendingRecord[] {
  const keys = keysOf(coins);
  return records.filter((record) => isLive(record) && spendsAny(record, keys));
}

/**
 * The change that pending payments will bring back. If one of a payment's coins is gone, the payment may
 * never be made.
 */
export function unseenChangeSat(
  utxos: readonly Outpoint[],
  records: readonly PendingRecord[],
): bigint {
  const listed = keysOf(utxos);
  return records
    .filter(isLive)
    .filter(({ inputs }) => inputs.every((coin) => listed.has(outpointKey(coin))))
    .reduce((sum, { changeSat }) => sum + BigInt(changeSat), 0n);
}

export function hasListedCoin(record: PendingRecord, utxos: readonly Outpoint[]): boolean {
  return spendsAny(record, keysOf(utxos));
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
    const own = record.inputs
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

export function spendsAny({ inputs }: PendingRecord, keys: ReadonlySet<string>): boolean {
  return inputs.some((coin) => keys.has(outpointKey(coin)));
}
