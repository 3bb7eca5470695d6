// What the page sees of a pending payment: never its bytes, its coins or its script.
import type {
  PendingHistoryRow,
  PendingSendView,
  PendingStanding,
} from "../../../contract/records/bitcoin.js";
import type { HistoryItem, Outpoint, PendingRecord, TxCache } from "../model.js";
import { outpointKey } from "../tx/coin.js";
import { answerView, maybeForItsFee } from "./answers.js";
import { hasListedCoin, keysOf } from "./coins.js";
import { findSpender, paidByRival } from "./history.js";
import { recordsErrorText } from "./records-error.js";
import { canGiveUp, isLive, isRetired, resendUntil, statusOf, stoppedBecause } from "./standing.js";

/** The ids of transactions that a running `send` is still working on. */
type Busy = ReadonlySet<string>;
/** Missing until the wallet has been read completely, since an empty list means nothing before that. */
type Contents =
  { utxos: readonly Outpoint[]; history: readonly HistoryItem[]; txCache: TxCache } | undefined;

export function publicView(
  record: PendingRecord,
  now: number,
  busy: Busy,
  contents?: Contents,
): PendingSendView {
  return {
    txid: record.txid,
    status: statusOf(record, now),
    toAddress: record.toAddress,
    amountSat: record.amountSat,
    feeSat: record.feeSat,
    createdAt: record.createdAt,
    ...standing(record, now, busy, contents),
  };
}

/** Rows for the payments that the history itself doesn't show, newest first. */
export function historyRows(
  records: readonly PendingRecord[],
  history: readonly Pick<HistoryItem, "txid">[],
  now: number,
  busy: Busy,
  contents?: Contents,
): PendingHistoryRow[] {
  const shown = new Set(history.map(({ txid }) => txid));
  return records
    .filter(({ txid }) => !shown.has(txid))
    .filter((record) => !isRetired(record) || !(record.hidden || record.refusedAt !== null))
    .sort((a, b) => b.createdAt - a.createdAt)
    .map((record) => ({
      txid: record.txid,
      height: 0,
      confirmations: 0,
      // The amount that leaves the wallet, as in every other row.
      amountSat: String(BigInt(record.amountSat) + BigInt(record.feeSat)),
      direction: "out",
      toAddress: record.toAddress,
      sendStatus: statusOf(record, now),
      ...standing(record, now, busy, contents),
    }));
}

function standing(
  record: PendingRecord,
  now: number,
  busy: Busy,
  contents: Contents,
): PendingStanding {
  const coinsListed = contents ? hasListedCoin(record, contents.utxos) : null;
  const spentBy =
    contents && !coinsListed ? findSpender(record, contents.history, contents.txCache) : null;
  const paidInstead = spentBy ? paidByRival(record, spentBy, contents!.txCache) : 0n;
  return {
    lastAnswer: answerView(record.lastAnswer),
    conflictTxid: record.conflictTxid,
    replacedTxid: record.replacedTxid,
    paidInsteadSat: record.paidInsteadSat ?? (paidInstead > 0n ? String(paidInstead) : null),
    taken: record.acceptedAt !== null,
    isDropped: contents !== undefined && isDropped(record, contents.utxos),
    resendUntil: resendUntil(record),
    canGiveUp: canGiveUp(record, now) && !busy.has(record.txid),
    recordsError: recordsErrorText(record.recordsError),
    stoppedBecause: stoppedBecause(record, now),
    coinsListed,
    spentBy,
    hidden: record.hidden,
  };
}

/** Unless all of its coins are free, another transaction may have taken its place and paid the recipient. */
function isDropped(record: PendingRecord, utxos: readonly Outpoint[]): boolean {
  const listed = keysOf(utxos);
  return (
    isLive(record) &&
    record.isDropped &&
    maybeForItsFee(record.lastAnswer) &&
    record.inputs.every((coin) => listed.has(outpointKey(coin)))
  );
}
