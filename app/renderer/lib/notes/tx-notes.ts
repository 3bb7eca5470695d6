// The user's private notes on transactions. They stay on this computer.
import { readItem, writeItem } from "../page/page-storage.js";

/** In UTF-16 units, as a text field counts. */
export const MAX_NOTE_LENGTH = 200;

export const PRIVATE_NOTE_HINT = "Private and stored only on this device — never sent on-chain.";

interface TxNotesOptions {
  /** In the storage that all pages share, so each page has its own. */
  storageKey: string;
  /** For a page that keeps with each note which wallet wrote it. */
  getWalletFile?: () => string;
}

interface WrittenNote {
  note: string;
  walletFile: string;
}

/** A text alone is a note whose wallet was not written down. */
type StoredNote = WrittenNote | string;

export type TxNotes = ReturnType<typeof createTxNotes>;

export function createTxNotes({ storageKey, getWalletFile }: TxNotesOptions) {
  /** By transaction. Parsed once: a page of the history asks for a note with every row. */
  let notes: Map<string, StoredNote> | undefined;

  function getTxNote(txId: string): string {
    notes ??= readNotes(storageKey);
    const stored = notes.get(txId);
    const note = typeof stored === "object" ? stored?.note : stored;
    return typeof note === "string" ? note : "";
  }

  /** An empty text removes the note. */
  function setTxNote(txId: string, text: string, walletFile = getWalletFile?.()): void {
    const note = text.trim().slice(0, MAX_NOTE_LENGTH);
    if (!txId || note === getTxNote(txId)) return;
    const changed = new Map(notes).set(
      txId,
      walletFile === undefined ? note : { note, walletFile },
    );
    if (!note) changed.delete(txId);
    // What can't be kept must not look as if it were.
    if (writeItem(storageKey, JSON.stringify(Object.fromEntries(changed)))) notes = changed;
  }

  return { getTxNote, setTxNote };
}

function readNotes(storageKey: string): Map<string, StoredNote> {
  try {
    return new Map(Object.entries(JSON.parse(readItem(storageKey)) as Record<string, StoredNote>));
  } catch {
    return new Map();
  }
}
