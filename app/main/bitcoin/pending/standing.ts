// Derives a payment's status from the marks on its record and from the time.
import type { PendingSendStatus, StoppedBecause } from "../../../contract/records/bitcoin.js";
import type { PendingRecord } from "../model.js";

/** How long the wallet sends a payment on its own, after it was signed or dropped by the network. */
export const RESEND_WINDOW_MS = 30 * 60_000;
/** Clocks are often corrected by a little. */
const CLOCK_AHEAD_ALLOWED_MS = 2 * 60_000;

/** The payment may still be made, so its coins are held, and nothing else is paid to its script. */
export function isLive(record: PendingRecord): boolean {
  return record.failedAt === null && record.givenUpAt === null && record.refusedAt === null;
}

/** As far as the wallet knows, no server has it. Then servers also refuse a payment that spends its change. */
export function isUntaken(record: PendingRecord): boolean {
  return isLive(record) && record.acceptedAt === null;
}

export function isGivenUp(record: PendingRecord): boolean {
  return record.givenUpAt !== null && record.failedAt === null;
}

/** The wallet never sends it again, but anyone who has its bytes can. */
export function isRetired(record: PendingRecord): boolean {
  return (record.givenUpAt !== null || record.refusedAt !== null) && record.failedAt === null;
}

/** Why the wallet must stop sending a payment, or null if it needn't. */
export function overdue(record: PendingRecord, now: number): "age" | "clock" | null {
  return isLive(record) && record.stoppedAt === null ? outsideWindow(record, now) : null;
}

export function resendUntil({ createdAt, droppedAt }: PendingRecord): number {
  return (droppedAt ?? createdAt) + RESEND_WINDOW_MS;
}

function outsideWindow(record: PendingRecord, now: number): "age" | "clock" | null {
  const age = now - resendUntil(record) + RESEND_WINDOW_MS;
  if (age >= RESEND_WINDOW_MS) return "age";
  // The clock was changed, so there is no telling how old the payment is.
  return age < -CLOCK_AHEAD_ALLOWED_MS ? "clock" : null;
}

export function mayHandOut(record: PendingRecord, now: number): boolean {
  return isLive(record) && record.stoppedAt === null && outsideWindow(record, now) === null;
}

/** A payment that a server took can only be given up once the history should long have shown it. */
export function canGiveUp(record: PendingRecord, now: number): boolean {
  return isLive(record) && (record.acceptedAt === null || !mayHandOut(record, now));
}

export function stoppedBecause(record: PendingRecord, now: number): StoppedBecause | null {
  if (!isLive(record)) return null;
  if (record.recordsError !== null) return "records";
  if (record.stoppedAt !== null) return record.stoppedWhy ?? "age";
  return overdue(record, now);
}

export function statusOf(record: PendingRecord, now: number): PendingSendStatus {
  if (record.failedAt !== null) return "failed";
  if (record.givenUpAt !== null) return "given-up";
  if (record.refusedAt !== null) return "refused";
  if (record.acceptedAt !== null) return "accepted";
  return mayHandOut(record, now) ? "unconfirmed" : "stopped";
}
