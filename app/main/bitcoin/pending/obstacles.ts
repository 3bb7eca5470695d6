// Finds what prevents a new payment, so that no one is paid twice by mistake.
import type { CoinEntry, Outpoint, PendingRecord } from "../model.js";
import { outpointKey } from "../tx/coin.js";
import { coinsNeeded, keysOf, needsAny, recordsHolding, spendableUtxos } from "./coins.js";
import { isLive, isRetired } from "./standing.js";

export type PaymentObstacle =
  /**
   * In the order in which they are checked:
   * - `same-address`: a payment to the same script is pending.
   * - `paid-instead`: the transaction that ended an earlier payment paid the same script, while a notice
   *   still says that the payment wasn't made.
   * - `must-share-coin`: a payment that was given up or refused could go through as well, because the new one
   *   spends none of its coins although it could.
   */
  | { kind: "same-address" | "paid-instead" | "must-share-coin"; record: PendingRecord }
  /** Live payments spend the same coins. */
  | { kind: "coins-held"; records: PendingRecord[] }
  /**
   * A payment to the same script that was given up or refused could go through as well, and none of its coins
   * can be spent now. `holders` are the live payments that spend them.
   */
  | { kind: "cannot-share-coin"; record: PendingRecord; holders: PendingRecord[] };

interface NewPayment {
  /** The payee's output script, as lower-case hex. */
  payScript: string;
  /** Left out before coins are chosen. Then only what no choice of coins can avoid is an obstacle. */
  inputs?: readonly Outpoint[];
}

export function planObstacle(
  { payScript, inputs }: NewPayment,
  /** Without those that nodes don't let the wallet spend yet. */
  utxos: readonly CoinEntry[],
  records: readonly PendingRecord[],
): PaymentObstacle | null {
  const toSameScript = records.filter((record) => record.payScript === payScript);
  const onItsWay = toSameScript.find(isLive);
  if (onItsWay) return { kind: "same-address", record: onItsWay };
  const paidInstead = toSameScript.find(
    ({ failedAt, paidInsteadSat }) => failedAt !== null && paidInsteadSat !== null,
  );
  if (paidInstead) return { kind: "paid-instead", record: paidInstead };

  const holding = recordsHolding(inputs ?? [], records);
  if (holding.length) return { kind: "coins-held", records: holding };

  const spent = keysOf(inputs ?? []);
  const apart = records.filter((record) => isRetired(record) && !needsAny(record, spent));
  if (apart.length === 0) return null;
  const spendable = keysOf(spendableUtxos(utxos, records));
  const canShare = (record: PendingRecord) => needsAny(record, spendable);
  const outOfReach = apart.find((record) => record.payScript === payScript && !canShare(record));
  if (outOfReach) {
    const listed = keysOf(utxos);
    const coins = coinsNeeded(outOfReach).filter((coin) => listed.has(outpointKey(coin)));
    return {
      kind: "cannot-share-coin",
      record: outOfReach,
      holders: recordsHolding(coins, records),
    };
  }
  const repeatable = inputs && apart.find(canShare);
  return repeatable ? { kind: "must-share-coin", record: repeatable } : null;
}
