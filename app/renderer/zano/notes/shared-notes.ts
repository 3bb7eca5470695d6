// What the wallet's other holders have noted, as far as it has been read.
import { MAX_AUTHOR_LENGTH, MAX_NOTE_LENGTH } from "../../../contract/limits.js";
import type { SharedNote } from "../../../contract/records/notes.js";
import { createKeptRecord } from "../../lib/page/kept-record.js";
import { cleanForeignText } from "../history/tx-comment.js";
import { isOwnNote } from "./own-notes.js";
import type { SharedWallet } from "./shared-wallet.js";
import { getNotesStatus } from "./status.js";

export interface CoHolderNote {
  author: string;
  /** Empty for one that was deleted: an older one that comes later must not bring it back. */
  note: string;
  updatedAt: number;
}

/** What has been read of a wallet's records. It changes as a whole, so nothing counts as read that isn't kept. */
export interface ReadRecords {
  /** The server's count of changes up to which all has been read. */
  cursor: number;
  /** The main process's name for the record at the cursor. */
  lastRecord: string;
  /** This computer's id, under which it has passed over all notes. */
  deviceId: string;
  /** Contacts were read, too, and not passed over. The main process keeps them. */
  hasContacts: boolean;
  /** By transaction, then by device. */
  notes: Record<string, Record<string, CoHolderNote>>;
}

const MAX_NOTE_LINES = 20;

/** By the key that the main process gives a wallet. */
const wallets = createKeptRecord<ReadRecords>("zuderud_eviduv_shared_notes");

/** Newest first, and only the last of each author. None while the wallet isn't shared. */
export function getCoHolderNotes(txHash: string): CoHolderNote[] {
  const status = getNotesStatus();
  const byDevice = status?.enabled && getReadRecords(status.walletKey)?.notes[txHash];
  const newest = new Map<string, CoHolderNote>();
  for (const note of Object.values(byDevice || {})) {
    const known = newest.get(note.author);
    if (!known || note.updatedAt > known.updatedAt) newest.set(note.author, note);
  }
  return [...newest.values()]
    .filter(({ note }) => note)
    .sort((one, other) => other.updatedAt - one.updatedAt);
}

/** Undefined until `startReading`. */
export const getReadRecords = (walletKey: string) => wallets.read().get(walletKey);

/** From the start. What was read before stays, whether or not the server still has it. */
export const startReading = ({ walletKey, deviceId, contactsSync: hasContacts }: SharedWallet) =>
  wallets.change((all) => {
    const notes = all.get(walletKey)?.notes ?? {};
    all.set(walletKey, { cursor: 0, lastRecord: "", deviceId, hasContacts, notes });
  });

export const forgetReadRecords = (walletKey: string) =>
  wallets.change((all) => all.delete(walletKey));

/**
 * Adds what was read after `before`, without the user's own notes. Returns whether there is anything new to
 * show.
 */
export async function keepReadRecords(
  { walletKey, deviceId: ownDevice }: SharedWallet,
  before: ReadRecords,
  read: { records: SharedNote[]; cursor: number; lastRecord: string },
): Promise<boolean> {
  const { records, cursor, lastRecord } = read;
  if (cursor === before.cursor && !records.length) return false;
  let isAnyNew = false;
  await wallets.change((all) => {
    // The wallet isn't shared any more, or is read anew.
    if (all.get(walletKey) !== before) return;
    const notes = { ...before.notes };
    for (const record of records) {
      const { txHash, deviceId, updatedAt, author, note, deleted } = record;
      const known = notes[txHash]?.[deviceId];
      if (deviceId === ownDevice || (known && known.updatedAt >= updatedAt)) continue;
      if (isOwnNote(record)) continue;
      isAnyNew = true;
      notes[txHash] = {
        ...notes[txHash],
        [deviceId]: {
          author: cleanForeignText(author, MAX_AUTHOR_LENGTH, 1) || "Co-holder",
          note: deleted ? "" : cleanForeignText(note, MAX_NOTE_LENGTH, MAX_NOTE_LINES),
          updatedAt,
        },
      };
    }
    all.set(walletKey, { ...before, cursor, lastRecord, notes });
  });
  return isAnyNew;
}
