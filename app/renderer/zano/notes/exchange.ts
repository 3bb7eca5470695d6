// The three things that are exchanged with a wallet's other holders. Each returns its failure, which is
// logged; the next round tries again.
import { MAX_RECORDS_PER_PUSH } from "../../../contract/limits.js";
import type { NotesFailure } from "../../../contract/records/notes.js";
import { createLogger } from "../../lib/logger.js";
import { adoptNotes, getUnsentNotes, recordSent } from "./own-notes.js";
import { keepReadRecords, type ReadRecords } from "./shared-notes.js";
import type { SharedWallet } from "./shared-wallet.js";

/** The server accepts 20 requests a minute. */
const BATCH_PAUSE_MS = 3500;

const log = createLogger("notes-sync");

interface Reading {
  ok: true;
  areNotesNew: boolean;
  areContactsNew: boolean;
}

/** Throws if the user's own notes can't be saved. Sending the older ones would then replace them. */
export async function readRecords(
  wallet: SharedWallet,
  before: ReadRecords,
): Promise<Reading | NotesFailure> {
  const { walletFile, deviceId, isShared } = wallet;
  const { cursor: since, lastRecord } = before;
  const answer = await zano.notesPull({ walletFile, since, lastRecord });
  if (!answer.ok) return skip("notes pull", answer);
  if (!isShared()) return { ok: false, error: "the wallet was left" };
  const own = answer.records.filter((record) => record.deviceId === deviceId && record.isProven);
  const areOwnNew = await adoptNotes(own, walletFile);
  try {
    const areOthersNew = await keepReadRecords(wallet, before, answer);
    const areNotesNew = areOwnNew || areOthersNew;
    return { ok: true, areNotesNew, areContactsNew: answer.contactsChanged > 0 };
  } catch (error) {
    return skip("notes pull", { ok: false, error: (error as Error).message });
  }
}

/** `tell` is called with the number of notes sent so far, and the total. */
export async function sendNotes(
  { walletFile, isShared }: SharedWallet,
  tell: (sent: number, total: number) => void,
): Promise<NotesFailure | undefined> {
  for (let sent = 0, unsent; (unsent = getUnsentNotes(walletFile)).length;) {
    tell(sent, sent + unsent.length);
    const notes = unsent.slice(0, MAX_RECORDS_PER_PUSH);
    const answer = await zano.notesPush({ walletFile, notes });
    if (!answer.ok) return skip("notes push", answer);
    // The server has them, whatever has happened to the session.
    await recordSent(notes);
    sent += notes.length;
    if (unsent.length > notes.length) await pause();
    if (!isShared()) break;
  }
  return undefined;
}

/** Queues the whole contact book, for a server that has lost it. */
export async function queueContacts({ walletFile, contactsSync }: SharedWallet): Promise<void> {
  if (!contactsSync) return;
  const answer = await zano.notesSetContactsSync({ walletFile, enabled: true });
  if (!answer.ok) skip("contact book", answer);
}

/**
 * Call this only after everything was read: all holders share one record per contact, and an old copy would
 * replace a newer one.
 */
export async function sendContacts({
  walletFile,
  isShared,
}: SharedWallet): Promise<NotesFailure | undefined> {
  for (let remaining = Infinity; remaining > 0;) {
    const answer = await zano.notesPushContacts({ walletFile });
    if (!answer.ok) return skip("contacts push", answer);
    if (answer.remaining >= remaining) break;
    remaining = answer.remaining;
    if (remaining) await pause();
    if (!isShared()) break;
  }
  return undefined;
}

const pause = () => new Promise((resolve) => setTimeout(resolve, BATCH_PAUSE_MS));

function skip(what: string, failure: NotesFailure): NotesFailure {
  const { error, code } = failure;
  // A request that came too soon after the last one is nothing to worry about.
  if (code !== "throttled") log.warn(`${what} skipped:`, error || code);
  return failure;
}
