// The only place that writes the records of pending payments, and what the user reads when that fails.
import path from "node:path";
import type { PendingRecord } from "../model.js";
import { saveRecords } from "../pending-store.js";
import { assertWalletInPlace } from "../store.js";
import { type BitcoinSession, isOpen, RecordsError } from "./session.js";

export const CHECK_THE_FOLDER =
  "The folder the wallet file is in may not allow writing, its disk may be full, or another program may be using the wallet's files. Check that, then try again.";

export function savePendingSends(session: BitcoinSession): void {
  const { recordsFile, recordsKey, recordsBlocked, network } = session;
  if (!isOpen(session) || !recordsKey) throw new RecordsError("closed", "The wallet is closed");
  // The file may hold payments that this unlock never read.
  if (recordsBlocked) throw new RecordsError("blocked", `the records file is ${recordsBlocked}`);
  const records = [...session.unsettled, ...session.pending];
  try {
    assertWalletInPlace(session);
    saveRecords(recordsFile, records, recordsKey, network);
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException;
    console.warn(`[btc] could not write the records file ${recordsFile}:`, message);
    throw new RecordsError(code === "replaced" ? code : "write", message);
  }
}

/** Saves a change that the user asked for, and undoes it if that fails. */
export function saveOrUndo(session: BitcoinSession, undo: () => void): void {
  try {
    savePendingSends(session);
  } catch (error) {
    undo();
    throw new Error(
      `The wallet could not save this change to its records, so nothing was changed${whyNotSaved(session, error)}`,
      { cause: error },
    );
  }
}

/** Ends a sentence that says what was not saved. */
export function whyNotSaved(session: BitcoinSession, error: unknown): string {
  const { why, message } = error as RecordsError;
  switch (why) {
    case "blocked":
      return `: ${recordsBlockedText(session)}`;
    case "closed":
      return ": the wallet was locked meanwhile.";
    case "replaced":
      return `. ${message}`;
    default:
      return `. ${CHECK_THE_FOLDER}`;
  }
}

export function assertRecordsUsable(session: BitcoinSession): void {
  if (!session.recordsBlocked) return;
  throw new Error(
    `No payment can be made from this wallet right now: ${recordsBlockedText(session)}`,
  );
}

export function findRecord(session: BitcoinSession, txid: string): PendingRecord | undefined {
  const wanted = txid.toLowerCase();
  return session.pending.find((record) => record.txid === wanted);
}

function recordsBlockedText({ recordsFile }: BitcoinSession): string {
  return (
    "its record of payments on their way could not be used when the wallet was unlocked. " +
    "Lock the wallet and unlock it again. If that does not help, another program may be using the file " +
    `${path.basename(recordsFile)}, or the permissions of its folder may not let the wallet use it.`
  );
}
