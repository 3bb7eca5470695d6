// What the coins and the history that were just read say about payments on their way.
import type { PendingRecord } from "../model.js";
import {
  findConfirmedConflict,
  findReplacedParent,
  isSeen,
  paidByRival,
} from "../pending/history.js";
import { isLive } from "../pending/standing.js";
import { savePendingSends } from "./records.js";
import type { BitcoinSession } from "./session.js";

export function settlePendingSends(session: BitcoinSession): void {
  let isChanged = false;
  for (const record of [...session.pending]) {
    const verdict = judge(session, record);
    if (!verdict) continue;
    isChanged = true;
    if (verdict === "over") session.pending = session.pending.filter((other) => other !== record);
    else Object.assign(record, verdict);
  }
  if (!isChanged) return;
  try {
    savePendingSends(session);
  } catch (error) {
    // The next refresh comes to the same verdict.
    const { message } = error as Error;
    console.warn("[btc] could not update the records file after a payment settled:", message);
  }
}

/** "over" where nothing is left to say or to guard; null while all is open. */
function judge(
  session: BitcoinSession,
  record: PendingRecord,
): "over" | Partial<PendingRecord> | null {
  const { history, utxos, txCache } = session;
  if (isSeen(record, history, utxos, txCache)) return "over";
  if (record.failedAt !== null) return null;

  const conflictTxid = findConfirmedConflict(record, history, txCache);
  const replaced = conflictTxid ? null : findReplacedParent(record, history, txCache);
  const rivalTxid = conflictTxid ?? replaced?.txid;
  if (!rivalTxid) return null;
  if (!isLive(record)) return "over";

  console.warn(
    replaced
      ? `[btc] payment ${record.txid} cannot be made: ${replaced.parent}, which one of its coins was to come from, was replaced by ${replaced.txid}`
      : `[btc] payment ${record.txid} cannot be made: a coin it spends was spent by ${rivalTxid}`,
  );
  const paidInstead = paidByRival(record, rivalTxid, txCache);
  return {
    failedAt: session.now(),
    conflictTxid: rivalTxid,
    replacedTxid: replaced?.parent ?? null,
    paidInsteadSat: paidInstead > 0n ? String(paidInstead) : null,
  };
}
