// What the user decides about a payment that doesn't get through, and about the notice that the records
// were unusable.
import { canGiveUp, isGivenUp, isRetired } from "../pending/standing.js";
import { markSetAsideNoted } from "../pending-store.js";
import { untilGiveUp } from "./obstacles.js";
import { recordsNoticeFor } from "./records-notice.js";
import { CHECK_THE_FOLDER, findRecord, saveOrUndo } from "./records.js";
import { getBitcoinState, requireSession, updateState } from "./session.js";
import { publishPendingSends } from "./view.js";

const DONE = { ok: true } as const;

/** After this, the wallet never sends the payment again, and the next one spends one of its coins. */
export function giveUpSend({ txid }: { txid: string }): typeof DONE {
  const session = requireSession();
  const now = session.now();
  const record = findRecord(session, txid);
  if (!record) throw new Error("This payment is no longer listed as on its way");
  if (isRetired(record)) return DONE;
  if (record.failedAt !== null) {
    throw new Error("This payment has already failed; dismiss its notice instead");
  }
  if (session.inFlight.has(record.txid)) {
    throw new Error("The wallet is still sending this payment. Try again in a moment.");
  }
  if (!canGiveUp(record, now)) {
    throw new Error(
      `A server has taken this payment, so it is expected to go through. If it still has not shown in History in ${untilGiveUp(record, now)}, you can give up on it then.`,
    );
  }
  record.givenUpAt = now;
  saveOrUndo(session, () => (record.givenUpAt = null));
  // All plans were made while this payment held its coins.
  session.plans.clear();
  publishPendingSends(session);
  return DONE;
}

/** Removes the row of a payment that was given up from the history. Its coins stay guarded. */
export function hideGivenUpSend({ txid }: { txid: string }): typeof DONE {
  const session = requireSession();
  const record = findRecord(session, txid);
  // A refused payment has no row.
  if (!record || record.hidden || record.refusedAt !== null) return DONE;
  if (!isGivenUp(record)) throw new Error("Only a payment you gave up on can be hidden");
  record.hidden = true;
  saveOrUndo(session, () => (record.hidden = false));
  publishPendingSends(session);
  return DONE;
}

export function dismissFailedSend({ txid }: { txid: string }): typeof DONE {
  const session = requireSession();
  const record = findRecord(session, txid);
  if (!record) return DONE;
  if (record.failedAt === null) {
    throw new Error("This payment has not failed and cannot be dismissed");
  }
  const before = session.pending;
  session.pending = before.filter((other) => other !== record);
  saveOrUndo(session, () => (session.pending = before));
  publishPendingSends(session);
  return DONE;
}

export function dismissRecordsNotice(): typeof DONE {
  const session = requireSession();
  const notice = getBitcoinState().recordsNotice;
  if (!notice) return DONE;
  if (notice.kind !== "set-aside") {
    throw new Error(
      "This notice stays until the wallet can read its records again. Lock the wallet and unlock it again.",
    );
  }
  try {
    markSetAsideNoted(session.recordsFile);
  } catch (error) {
    const { message } = error as Error;
    console.warn(
      `[btc] could not rename a records file that was set aside next to ${session.recordsFile}:`,
      message,
    );
    throw new Error(`The notice could not be put away. ${CHECK_THE_FOLDER}`, { cause: error });
  }
  updateState({ recordsNotice: recordsNoticeFor(session) });
  return DONE;
}
