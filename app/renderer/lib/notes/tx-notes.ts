// The user's private notes on transactions. They stay on this computer.
import type { KeptKey } from "../../../bridge/kept-items.js";
import { createKeptRecord } from "../page/kept-record.js";

/** In UTF-16 units, as a text field counts. */
export const MAX_NOTE_LENGTH = 200;

export const PRIVATE_NOTE_HINT = "Private and stored only on this device — never sent on-chain.";

interface TxNotesOptions {
  /** All pages share what is kept, so each has its own. */
  storageKey: KeptKey;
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
  /** By transaction. */
  const notes = createKeptRecord<StoredNote>(storageKey);

  function getTxNote(txId: string): string {
    const stored = notes.read().get(txId);
    const note = typeof stored === "object" ? stored?.note : stored;
    return typeof note === "string" ? note : "";
  }

  /**
   * An empty text removes the note. Answers once the change is on the disk; when it can't be kept, it fails
   * and the note is as before.
   */
  async function setTxNote(
    txId: string,
    text: string,
    walletFile = getWalletFile?.(),
  ): Promise<void> {
    const note = text.trim().slice(0, MAX_NOTE_LENGTH);
    if (!txId || note === getTxNote(txId)) return;
    await notes.change((changed) => {
      if (note) changed.set(txId, walletFile === undefined ? note : { note, walletFile });
      else changed.delete(txId);
    });
  }

  return { getTxNote, setTxNote };
}
