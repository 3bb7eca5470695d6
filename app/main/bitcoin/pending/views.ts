// What the page sees of a pending payment: never its bytes, its coins or its script.
import type {
  PendingHistoryRow,
  PendingSendView,
  PendingStanding,
} from "../../../contract/records/bitcoin.js";
import type { HistoryItem, Outpoint, PendingRecord } from "../model.js";
import { answerView } from "./answers.js";
import { hasListedCoin } from "./coins.js";
import { recordsErrorText } from "./records-error.js";
import { canGiveUp, isRetired, resendUntil, statusOf, stoppedBecause } from "./standing.js";

/** The ids of transactions that a running `send` is still working on. */
type Busy = ReadonlySet<string>;
/** Missing until the coins have been read, since an empty list means nothing before that. */
type Utxos = readonly Outpoint[] | null | undefined;

export function publicView(
  record: PendingRecord,
  now: number,
  busy: Busy,
  utxos?: Utxos,
): PendingSendView {
  return {
    txid: record.txid,
    status: statusOf(record, now),
    toAddress: record.toAddress,
    amountSat: record.amountSat,
    feeSat: record.feeSat,
    createdAt: record.createdAt,
    ...standing(record, now, busy, utxos),
  };
}

/** Rows for the payments that the history itself doesn't show, newest first. */
export function historyRows(
  records: readonly PendingRecord[],
  history: readonly Pick<HistoryItem, "txid">[],
  now: number,
  busy: Busy,
  utxos?: Utxos,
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
      sendStatus: statusOf(record, now),
      ...standing(record, now, busy, utxos),
    }));
}

function standing(record: PendingRecord, now: number, busy: Busy, utxos: Utxos): PendingStanding {
  return {
    lastAnswer: answerView(record.lastAnswer),
    conflictTxid: record.conflictTxid,
    replacedTxid: record.replacedTxid,
    paidInsteadSat: record.paidInsteadSat,
    taken: record.acceptedAt !== null,
    resendUntil: resendUntil(record),
    canGiveUp: canGiveUp(record, now) && !busy.has(record.txid),
    recordsError: recordsErrorText(record.recordsError),
    stoppedBecause: stoppedBecause(record, now),
    coinsListed: utxos ? hasListedCoin(record, utxos) : null,
    hidden: record.hidden,
  };
}
