// Decides which transaction records the wallet file still needs once the history has been read.
import type { PendingTx } from "../model.js";
import { isMined, isOpen, isWrittenOff } from "./pending-record.js";

/** For all accounts together. */
const MAX_LOCAL_TX_CACHE = 100;
const REPLACED_TTL_MS = 24 * 3_600_000;

/**
 * A transaction that the indexer has needs no record once its block can't be replaced any more, and a
 * written-off one needs none after a day. Pending ones stay, and so do those with a notice that the user hasn't
 * seen.
 */
export function pruneRecords(
  records: readonly PendingTx[],
  { isIndexed, now }: { isIndexed: (record: PendingTx) => boolean; now: number },
): PendingTx[] {
  const kept = records.filter((record) => {
    if (record.notice) return true;
    if (isWrittenOff(record) && now - record.createdAt > REPLACED_TTL_MS) return false;
    return !isMined(record) || record.unsettled || !isIndexed(record);
  });
  const isHeld = (record: PendingTx) =>
    record.notice !== undefined || record.unsettled || isOpen(record);
  const settled = kept.filter((record) => !isHeld(record));
  const room = Math.max(0, MAX_LOCAL_TX_CACHE - (kept.length - settled.length));
  if (settled.length <= room) return kept;
  const newest = settled.toSorted((one, other) => other.createdAt - one.createdAt).slice(0, room);
  return kept.filter((record) => isHeld(record) || newest.includes(record));
}
