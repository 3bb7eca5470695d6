// A sender can lock the XMR of a payment for years. It arrives like any other, but nobody can spend it until then.
import { dateText } from "../../lib/amounts/time-text.js";
import { XMR_BLOCK_SECONDS } from "../constants.js";
import { type MoneroTransfer, state } from "../state.js";

/** Smaller locks name a block, others a time in seconds. */
const FIRST_TIME_LOCK = 500_000_000;
const BLOCK_MS = XMR_BLOCK_SECONDS * 1000;
const HOUR_MS = 60 * 60_000;
/** A lock can end later than any date that can be shown. */
const LAST_SHOWN_MS = Date.UTC(9999, 11, 31);

/** How many blocks remain until the lock ends; 0 or less without one. */
export function countLockedBlocks(transfer: MoneroTransfer): number {
  const { unlock_time = 0, height = 0, confirmations = 0 } = transfer;
  const lock = Number(unlock_time);
  if (lock >= FIRST_TIME_LOCK) return (lock * 1000 - Date.now()) / BLOCK_MS;
  // Old transfers aren't read again, so their confirmations can be outdated.
  return lock - Math.max(height + confirmations, state.program.walletHeight ?? 0);
}

/** The hour in which the lock ends. The time of a block to come is only an estimate. */
export function describeLockEnd(transfer: MoneroTransfer): string {
  const end = Date.now() + countLockedBlocks(transfer) * BLOCK_MS;
  return dateText(Math.min(Math.ceil(end / HOUR_MS) * HOUR_MS, LAST_SHOWN_MS));
}
