// What the coins and the history that were just read say about payments on their way.
import type { PendingRecord } from "../model.js";
import {
  findConfirmedConflict,
  findReplacedParent,
  isSeen,
  paidByRival,
} from "../pending/history.js";
import { isLive } from "../pending/standing.js";
import { markAccepted } from "./broadcast.js";
import { savePendingSends } from "./records.js";
import type { BitcoinSession } from "./session.js";

export function settlePendingSends(session: BitcoinSession): void {
  const { pending, waitingForBlock } = session;
  let isChanged = false;
  session.pending = [];
  session.waitingForBlock = [];
  // The older ones first: others may spend their change.
  for (const record of [...waitingForBlock, ...pending]) {
    const verdict = judge(session, record);
    if (verdict === "in-mempool") {
      session.waitingForBlock.push(record);
      if (waitingForBlock.includes(record)) continue;
      markAccepted(session, record);
    } else if (verdict !== "over") {
      session.pending.push(record);
      if (!verdict) continue;
      Object.assign(record, verdict);
    }
    isChanged = true;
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
): "over" | "in-mempool" | Partial<PendingRecord> | null {
  const { history, utxos, txCache } = session;
  if (isSeen(record, history, utxos, txCache)) {
    const inBlocks = history.filter(({ confirmations }) => confirmations >= 1);
    return isSeen(record, inBlocks, utxos, txCache) ? "over" : "in-mempool";
  }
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
