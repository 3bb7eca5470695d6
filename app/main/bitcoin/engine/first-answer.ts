// Updates the records after the first answer to a payment's broadcast. A record that stayed live in the
// file would be sent again at the next unlock.
import { setTimeout as pause } from "node:timers/promises";
import type { PendingRecord } from "../model.js";
import { savePendingSends } from "./records.js";
import { type BitcoinSession, isOpen, RecordsError } from "./session.js";

/** The earlier record of the very same transaction, which the new one replaced. */
type Replaced = PendingRecord | undefined;
/** "settled": a refresh has decided the payment meanwhile. An error says why nothing has changed. */
type Written = "written" | "settled" | RecordsError;

/** Drops the record of a payment whose bytes never left. */
export function forgetRecord(
  session: BitcoinSession,
  record: PendingRecord,
  replaced: Replaced,
): Promise<Written> {
  const swap = (out: Replaced, back: Replaced) => () => {
    session.pending = session.pending.filter((other) => other !== out);
    if (back) session.pending.push(back);
  };
  return writeAfterFirstAnswer(session, record, {
    change: swap(record, replaced),
    undo: swap(replaced, record),
  });
}

/** Marks a payment that the server refused. The server has the bytes now, and could still broadcast them. */
export function keepAsRefused(
  session: BitcoinSession,
  record: PendingRecord,
  replaced: Replaced,
): Promise<Written> {
  if (replaced) return forgetRecord(session, record, replaced);
  const mark = (refusedAt: number | null) => () => void (record.refusedAt = refusedAt);
  return writeAfterFirstAnswer(session, record, { change: mark(session.now()), undo: mark(null) });
}

/** Retries, since another program may hold the file for a moment. */
async function writeAfterFirstAnswer(
  session: BitcoinSession,
  record: PendingRecord,
  { change, undo }: { change: () => void; undo: () => void },
): Promise<Written> {
  const { forgetRetries, forgetRetryPauseMs } = session.timing;
  for (let retries = 0; ; retries++) {
    if (!isOpen(session)) return new RecordsError("closed", "The wallet is closed");
    if (record.failedAt !== null || !session.pending.includes(record)) return "settled";
    change();
    try {
      savePendingSends(session);
      return "written";
    } catch (error) {
      undo();
      if (retries >= forgetRetries) return error as RecordsError;
    }
    await pause(forgetRetryPauseMs);
  }
}
