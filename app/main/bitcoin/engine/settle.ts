// Settles pending payments by the coins and the history that were just read.
import { NETWORKS } from "../../../contract/networks.js";
import type { PendingRecord } from "../model.js";
import {
  findConfirmedConflict,
  findPayment,
  findReplacedParent,
  paidByRival,
} from "../pending/history.js";
import { isLive } from "../pending/standing.js";
import { markAccepted } from "./broadcast.js";
import { savePendingSends } from "./records.js";
import type { BitcoinSession } from "./session.js";

export function settlePendingSends(session: BitcoinSession): void {
  const { pending, unsettled } = session;
  let isChanged = false;
  session.pending = [];
  session.unsettled = [];
  // Older payments come first, since later ones may spend their change.
  for (const record of [...unsettled, ...pending]) {
    const verdict = judge(session, record);
    if (verdict === "in-block" || verdict === "in-mempool") {
      session.unsettled.push(record);
      const isNewInBlock = verdict === "in-block" && !record.wasConfirmed;
      if (unsettled.includes(record) && !isNewInBlock) continue;
      record.wasConfirmed ||= isNewInBlock;
      markAccepted(session, record);
    } else if (verdict !== "over") {
      session.pending.push(record);
      if (!verdict && !record.wasConfirmed) continue;
      if (record.wasConfirmed) reopen(session, record);
      Object.assign(record, verdict);
    }
    isChanged = true;
  }
  if (!isChanged) return;
  try {
    savePendingSends(session);
  } catch (error) {
    // The next refresh will come to the same verdict.
    const { message } = error as Error;
    console.warn("[btc] could not update the records file after a payment settled:", message);
  }
}

/**
 * The user has seen the payment in a block and expects it to arrive, so an earlier reason to stop sending it no
 * longer counts.
 */
function reopen(session: BitcoinSession, record: PendingRecord): void {
  console.warn(`[btc] the history no longer shows payment ${record.txid}, which a block held`);
  const neverStopped = { stoppedAt: null, stoppedWhy: null, recordsError: null };
  Object.assign(record, { wasConfirmed: false, droppedAt: session.now(), ...neverStopped });
}

/** "over" if nothing is left to report or to guard; null while everything is open. */
function judge(
  session: BitcoinSession,
  record: PendingRecord,
): "over" | "in-block" | "in-mempool" | Partial<PendingRecord> | null {
  const { history, txCache, claims } = session;
  const made = findPayment(record, history, txCache);
  if (made) {
    const isFinal = made.confirmations >= NETWORKS.bitcoin.settledAfterConfirmations;
    if (isFinal && claims.opinionOn(made) === "same") return "over";
    return made.confirmations > 0 ? "in-block" : "in-mempool";
  }
  if (record.failedAt !== null) return null;

  const conflictTxid = findConfirmedConflict(record, history, txCache);
  const replaced = conflictTxid ? null : findReplacedParent(record, history, txCache);
  const rival = history.find(({ txid }) => txid === (conflictTxid ?? replaced?.txid));
  // A single server could have made it up, and then the user would pay twice.
  if (!rival || claims.opinionOn(rival) !== "same") return null;
  if (!isLive(record)) return "over";

  console.warn(
    replaced
      ? `[btc] payment ${record.txid} cannot be made: ${replaced.parent}, which one of its coins was to come from, was replaced by ${replaced.txid}`
      : `[btc] payment ${record.txid} cannot be made: a coin it spends was spent by ${rival.txid}`,
  );
  const paidInstead = paidByRival(record, rival.txid, txCache);
  return {
    failedAt: session.now(),
    conflictTxid: rival.txid,
    replacedTxid: replaced?.parent ?? null,
    paidInsteadSat: paidInstead > 0n ? String(paidInstead) : null,
  };
}
