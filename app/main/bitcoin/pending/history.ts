// What the wallet's history says about a pending payment. Only a confirmed transaction that spends the same
// coins makes a payment impossible: a server's refusal proves nothing.
import type { DecodedTx, HistoryItem, ParsedTx, PendingRecord, TxCache } from "../model.js";
import { outpointKey } from "../tx/coin.js";
import { parseRawTx } from "../tx/parse.js";
import { keysOf } from "./coins.js";

type History = readonly HistoryItem[];

/**
 * Finds the transaction that makes the payment. Miners can rewrite the signature of a legacy input, which
 * changes the id but not who is paid.
 */
export function findPayment(
  record: PendingRecord,
  history: History,
  txCache: TxCache,
): HistoryItem | undefined {
  const own = parseOwn(record);
  return history.find(({ txid }) => txid === record.txid || isSamePayment(own, txCache.get(txid)));
}

/** Finds the confirmed transaction that spends one of the payment's coins for something else. */
export function findConfirmedConflict(
  record: PendingRecord,
  history: History,
  txCache: TxCache,
): string | null {
  return findConflict(record, history.filter(isConfirmed), txCache);
}

/** Finds the transaction, in a block or not, that spends a coin without which the payment can't be made. */
export function findSpender(
  record: PendingRecord,
  history: History,
  txCache: TxCache,
): string | null {
  const conflict = findConflict(record, history, txCache);
  return conflict ?? findParentsRival(record, history, txCache)?.txid ?? null;
}

function findConflict(record: PendingRecord, history: History, txCache: TxCache): string | null {
  const own = parseOwn(record);
  const coins = keysOf(record.inputs);
  const spender = othersOf(record, history).find(({ txid }) => {
    const decoded = txCache.get(txid);
    return spendsAnyOf(decoded, coins) && !isSamePayment(own, decoded);
  });
  return spender?.txid ?? null;
}

/**
 * Finds the confirmed transaction that replaced one from which the payment was to get a coin. Usually its
 * sender raised the fee. A sender who takes the money back altogether leaves no trace in this history.
 */
export function findReplacedParent(
  record: PendingRecord,
  history: History,
  txCache: TxCache,
): { txid: string; parent: string } | null {
  return findParentsRival(record, history.filter(isConfirmed), txCache);
}

function findParentsRival(record: PendingRecord, history: History, txCache: TxCache) {
  const others = othersOf(record, history);
  const ids = new Set(others.map(({ txid }) => txid));
  for (const parent of record.parents) {
    if (ids.has(parent.txid)) continue;
    const spent = keysOf(parent.spends);
    const ancestors = new Set(parent.spends.map(({ txid }) => txid));
    const rival = others.find(
      ({ txid }) => !ancestors.has(txid) && spendsAnyOf(txCache.get(txid), spent),
    );
    if (rival) return { txid: rival.txid, parent: parent.txid };
  }
  return null;
}

/** What the transaction that ended the payment paid to the same script. */
export function paidByRival(record: PendingRecord, rivalTxid: string, txCache: TxCache): bigint {
  return paidTo(record.payScript, txCache.get(rivalTxid));
}

function paidTo(payScript: string, transaction: DecodedTx | undefined): bigint {
  const outputs = transaction?.outputs ?? [];
  return outputs
    .filter(({ scriptHex }) => scriptHex === payScript)
    .reduce((sum, { valueSat }) => sum + valueSat, 0n);
}

/** The amounts of the wallet's unconfirmed payments to a script, in satoshis. */
export function waitingPayments(
  payScript: string,
  history: readonly HistoryItem[],
  txCache: TxCache,
): bigint[] {
  return history
    .filter(({ direction, confirmations }) => direction === "out" && confirmations === 0)
    .map(({ txid }) => paidTo(payScript, txCache.get(txid)))
    .filter((paidSat) => paidSat > 0n);
}

function othersOf(record: PendingRecord, history: History): History {
  return history.filter(({ txid }) => txid !== record.txid);
}

function isConfirmed({ confirmations }: HistoryItem): boolean {
  return confirmations >= 1;
}

function spendsAnyOf(decoded: DecodedTx | undefined, coins: ReadonlySet<string>): boolean {
  return decoded?.inputs.some((coin) => coins.has(outpointKey(coin))) ?? false;
}

function parseOwn({ hex }: PendingRecord): ParsedTx | null {
  try {
    return parseRawTx(hex);
  } catch {
    return null;
  }
}

/** The inputs may be in any order, the outputs may not. */
function isSamePayment(own: ParsedTx | null, other: DecodedTx | undefined): boolean {
  if (!own || !other) return false;
  if (own.inputs.length !== other.inputs.length || own.outputs.length !== other.outputs.length) {
    return false;
  }
  const coins = keysOf(own.inputs);
  return (
    keysOf(other.inputs).size === coins.size &&
    other.inputs.every((coin) => coins.has(outpointKey(coin))) &&
    own.outputs.every(({ amount, script }, index) => {
      const output = other.outputs[index];
      return (
        output?.valueSat === amount && output.scriptHex === Buffer.from(script).toString("hex")
      );
    })
  );
}
