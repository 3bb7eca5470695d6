// Reads the wallet's transfers back to a payment or a swap whose answer was lost, and no further.
import { isSince } from "../../lib/send/lost-sends.js";
import { onSessionChange } from "../state.js";
import { readHistory } from "./recent-txs.js";
import type { Transfer } from "./transfer.js";

/** The transfers read in this session, by hash. None is missing since `readSince`, in epoch milliseconds. */
let seen = new Map<string, Transfer>();
let readSince = Infinity;

onSessionChange(() => {
  seen = new Map();
  readSince = Infinity;
});

/**
 * Returns every transfer since `madeAt`, and perhaps earlier ones, newest first. `newest` are the latest, if the
 * caller has them. Throws if the wallet program doesn't answer, or if the wallet is left meanwhile.
 */
export async function readBack(madeAt: number, newest: Transfer[] = []): Promise<Transfer[]> {
  const isKnown = ({ tx_hash = "" }: Transfer) => readSince <= madeAt && seen.get(tx_hash)?.height;
  const isOldEnough = (transfer: Transfer) =>
    transfer.height && (isKnown(transfer) || !isSince(transfer, madeAt));
  const read = [...newest];
  if (!newest.some(isOldEnough)) {
    for await (const transfers of readHistory({ withMined: false })) {
      read.push(...transfers);
      if (transfers.some(isOldEnough)) break;
    }
  }
  for (const transfer of read) if (transfer.tx_hash) seen.set(transfer.tx_hash, transfer);
  readSince = Math.min(readSince, madeAt);
  return [...seen.values()].sort((one, other) => (other.timestamp ?? 0) - (one.timestamp ?? 0));
}
