// The user's notes on the transactions of all Zano wallets. Each records the wallet that it was written
// under, because only that wallet's other holders may get it.
import type { OwnNote, SharedNote } from "../../../contract/records/notes.js";
import { createListeners } from "../../lib/listeners.js";
import { cleanNote, type TxNotes } from "../../lib/notes/tx-notes.js";
import { createKeptRecord } from "../../lib/page/kept-record.js";
import { isSameWalletFile } from "../../lib/page/same-wallet-file.js";
import { sendNoteHint } from "../history/tx-comment.js";
import { state } from "../state.js";
import { isSharing } from "./status.js";

interface WrittenNote {
  /** Empty for a deleted note: the other holders must be told about the deletion. */
  note: string;
  walletFile: string;
  /** In epoch milliseconds. Missing in a note that was never meant to be shared. */
  updatedAt?: number;
  /** Still has to be sent to the other holders. */
  isUnsent?: boolean;
}

type NoteVersion = Pick<SharedNote, "txHash" | "deviceId" | "note" | "updatedAt">;

/** A plain string is a note without a recorded wallet. */
type StoredNote = WrittenNote | string;

/** Only notes on real transaction hashes can be shared. */
const TX_HASH = /^[0-9a-f]{64}$/;

/** Keyed by transaction hash. */
const notes = createKeptRecord<StoredNote>("zuderud_eviduv_tx_notes");
const listeners = createListeners<[]>("notes-sync");

export const onOwnNoteChanged = listeners.add;

export const txNotes: TxNotes = {
  getTxNote,
  setTxNote,
  describeReaders: () => sendNoteHint({ seedSync: isSharing() }),
};

export function getTxNote(txId: string): string {
  const stored = notes.read().get(txId);
  const note = typeof stored === "object" ? stored?.note : stored;
  return typeof note === "string" ? note : "";
}

/** See `TxNotes`. A payment's note can arrive when its wallet is no longer the open one. */
export async function setTxNote(
  txId: string,
  text: string,
  walletFile = state.currentWalletFile,
): Promise<void> {
  const note = cleanNote(text);
  if (!txId || note === getTxNote(txId)) return;
  const isShared = await isWalletShared(walletFile);
  await notes.change((changed) => {
    const lastUpdate = stampOf(changed.get(txId));
    if (isShared || lastUpdate) {
      // If the clock was set back, the change must still look newer than what it replaces.
      const updatedAt = Math.max(Date.now(), lastUpdate + 1);
      changed.set(txId, { note, walletFile, updatedAt, isUnsent: true });
    } else if (note) changed.set(txId, { note, walletFile });
    else changed.delete(txId);
  });
  listeners.tell();
}

/** The notes that wait to be sent, whether or not the wallet is shared. */
export function getUnsentNotes(walletFile: string): OwnNote[] {
  return getNotesOf(walletFile)
    .filter(([, { isUnsent }]) => isUnsent)
    .map(([txHash, { note, updatedAt = 0 }]) => ({ txHash, note, updatedAt, deleted: !note }));
}

/**
 * Whether a shared note is the user's own, or an earlier version of it. Also recognizes a note that was sent under an
 * earlier device id, or by a copy of this profile.
 */
export function isOwnNote(
  { txHash, deviceId, note, updatedAt }: NoteVersion,
  ownDevice: string,
): boolean {
  const stored = notes.read().get(txHash);
  if (deviceId === ownDevice) return updatedAt <= stampOf(stored);
  return typeof stored === "object" && stored.updatedAt === updatedAt && stored.note === note;
}

/**
 * Replaces notes that are older than what this computer has provably sent: they come from a restored backup. A note
 * that was written under another wallet stays. Returns whether any was replaced.
 */
export async function adoptNotes(sent: SharedNote[], walletFile: string): Promise<boolean> {
  const isOlder = (stored: StoredNote | undefined, updatedAt: number) =>
    stampOf(stored) < updatedAt &&
    (typeof stored !== "object" || isSameWalletFile(stored.walletFile, walletFile));
  const known = notes.read();
  if (!sent.some(({ txHash, updatedAt }) => isOlder(known.get(txHash), updatedAt))) return false;
  await notes.change((changed) => {
    for (const { txHash, note, updatedAt } of sent) {
      // The user may have changed the note since, and another holder may have sent an earlier version again.
      if (!isOlder(changed.get(txHash), updatedAt)) continue;
      changed.set(txHash, { note, walletFile, updatedAt });
    }
  });
  return true;
}

/** When the latest of the wallet's notes was written, or 0. */
export const getLatestStamp = (walletFile: string) =>
  getNotesOf(walletFile).reduce((latest, [, note]) => Math.max(latest, stampOf(note)), 0);

/** A note that was changed after it was sent stays queued. */
export async function recordSent(sent: OwnNote[]): Promise<void> {
  await notes.change((changed) => {
    for (const { txHash, updatedAt } of sent) {
      const stored = changed.get(txHash);
      if (typeof stored !== "object" || stored.updatedAt !== updatedAt) continue;
      changed.set(txHash, { ...stored, isUnsent: false });
    }
  });
}

/** The transactions with a note written under this wallet, including deleted notes that others may know. */
export const getNotedTransactions = (walletFile: string) =>
  getNotesOf(walletFile).map(([txHash]) => txHash);

export async function queueNotes(txHashes: Iterable<string>): Promise<void> {
  await notes.change((changed) => {
    for (const txHash of txHashes) {
      const stored = changed.get(txHash);
      if (typeof stored !== "object") continue;
      changed.set(txHash, { updatedAt: Date.now(), ...stored, isUnsent: true });
    }
  });
}

/** Called for a wallet that is about to be shared. Its history then decides which notes belong to it. */
export async function unqueueNotes(walletFile: string): Promise<void> {
  const unsent = getNotesOf(walletFile).filter(([, { isUnsent }]) => isUnsent);
  if (!unsent.length) return;
  await notes.change((changed) => {
    for (const [txHash, note] of unsent) changed.set(txHash, { ...note, isUnsent: false });
  });
}

/** Returns 0 for a note that was never meant to be shared. */
const stampOf = (stored?: StoredNote) => (typeof stored === "object" && stored?.updatedAt) || 0;

function getNotesOf(walletFile: string): [txHash: string, WrittenNote][] {
  return [...notes.read()].filter(
    (entry): entry is [string, WrittenNote] =>
      TX_HASH.test(entry[0]) &&
      typeof entry[1] === "object" &&
      isSameWalletFile(entry[1].walletFile, walletFile),
  );
}

/** Also true if unknown: queueing a note for nothing does no harm, but never sending one does. */
async function isWalletShared(walletFile: string): Promise<boolean> {
  try {
    const status = await zano.notesStatus({ walletFile });
    return !status.ok || status.enabled;
  } catch {
    return true;
  }
}
