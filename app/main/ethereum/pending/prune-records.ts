// Decides which transaction records the wallet file still needs once the history has been read.
import type { PendingTx } from "../model.js";
import { isSameHex } from "../same-hex.js";
import { isFinal, isWrittenOff } from "./record.js";

/** The limit for all accounts together. */
const MAX_LOCAL_TX_CACHE = 100;
const WRITTEN_OFF_TTL_MS = 24 * 3_600_000;

/**
 * A transaction that the indexer has needs no record once its block can't be replaced any more, and a
 * written-off one needs none after a day. Pending ones stay, and so do those with a notice that the user hasn't
 * seen.
 */
export function pruneRecords(
  records: readonly PendingTx[],
  { indexed, now }: { indexed: readonly PendingTx[]; now: number },
): PendingTx[] {
  const kept = records.filter((record) => {
    if (record.notice) return true;
    if (isWrittenOff(record) && now - record.createdAt > WRITTEN_OFF_TTL_MS) return false;
    if (!isFinal(record) || !indexed.includes(record)) return true;
    // Without it, the wallet would believe that another wallet had repeated the payment that this one replaced.
    return records.some(
      (other) =>
        isWrittenOff(other) && other.nonce === record.nonce && isSameHex(other.from, record.from),
    );
  });
  const oldest = kept
    .filter((record) => !record.notice && (isWrittenOff(record) || isFinal(record)))
    .toSorted((one, other) => one.createdAt - other.createdAt)
    .slice(0, Math.max(0, kept.length - MAX_LOCAL_TX_CACHE));
  return kept.filter((record) => !oldest.includes(record));
}
