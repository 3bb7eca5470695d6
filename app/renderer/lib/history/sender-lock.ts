// On Zano and Monero, a sender can lock the coins of a payment for years. They arrive like any others, but can't be
// spent until then.
import { dateText } from "../amounts/time-text.js";

interface SenderLock {
  /** A block, or a time in seconds. 0 without a lock, and text if a number can't hold it. */
  unlockTime?: number | string;
  /** How many blocks the chain has. */
  chainHeight: number;
  blockSeconds: number;
}

/** Lower values name a block. */
const FIRST_TIME = 500_000_000;
const HOUR_MS = 60 * 60_000;
/** A lock can end later than any date that can be shown. */
const LAST_SHOWN_MS = Date.UTC(9999, 11, 31);

/** How many blocks remain until the lock ends; 0 or less without one. */
export function countLockedBlocks(lock: SenderLock): number {
  const { unlockTime = 0, chainHeight, blockSeconds } = lock;
  const until = Number(unlockTime);
  if (until < FIRST_TIME) return until - chainHeight;
  return (until - Date.now() / 1000) / blockSeconds;
}

export function describeSenderLock(lock: SenderLock) {
  const end = Date.now() + countLockedBlocks(lock) * lock.blockSeconds * 1000;
  // The time of a block to come is an estimate, whose minutes would change all the time.
  const hour = Math.ceil(end / HOUR_MS) * HOUR_MS;
  return {
    status: "Locked by the sender",
    notice: `You can't spend this until about ${dateText(Math.min(hour, LAST_SHOWN_MS))}.`,
  };
}
