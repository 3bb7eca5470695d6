// Keeps what a server can't know yet. After a change of servers, the new one may lack the last block or two.
import type { HistoryEntry } from "../model.js";

/** A block further ahead may be an invention of the earlier server, which must not stay for long. */
const MOST_BLOCKS_AHEAD = 6;

/** Adds the known transactions of blocks that are newer than the server's newest one. */
export function keepNewerBlocks(
  told: readonly HistoryEntry[],
  known: readonly HistoryEntry[],
  tipHeight: number,
): readonly HistoryEntry[] {
  const newer = known.filter(
    ({ tx_hash, height }) =>
      height > tipHeight &&
      height <= tipHeight + MOST_BLOCKS_AHEAD &&
      !told.some((entry) => entry.tx_hash === tx_hash),
  );
  return newer.length > 0 ? [...told, ...newer] : told;
}
