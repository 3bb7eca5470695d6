// The user's private notes on transactions. They stay on this computer.
import type { KeptKey } from "../../../contract/kept-items.js";
import { MAX_NOTE_LENGTH } from "../../../contract/limits.js";
import { createKeptRecord } from "../page/kept-record.js";

export const PRIVATE_NOTE_HINT = "Private and stored only on this device — never sent on-chain.";

export interface TxNotes {
  /** Returns "" if there is none. */
  getTxNote: (txId: string) => string;
  /**
   * An empty text removes the note. Resolves once the change is on the disk. If it can't be saved, throws
   * and leaves the note as it was.
   */
  setTxNote: (txId: string, text: string) => Promise<void>;
  /** Says who can read a note. Without this function, only the user can. */
  describeReaders?: () => string;
}

export const cleanNote = (text: string) => text.trim().slice(0, MAX_NOTE_LENGTH);

interface MovableTxNotes extends TxNotes {
  /** For a payment whose transaction was replaced by one with another id. That one's own note stays. */
  moveTxNote: (fromId: string, toId: string) => Promise<void>;
}

/** All pages share one storage, so each has its own key. */
export function createTxNotes({ storageKey }: { storageKey: KeptKey }): MovableTxNotes {
  /** The notes by transaction id. */
  const notes = createKeptRecord<string>(storageKey);

  function getTxNote(txId: string): string {
    const note = notes.read().get(txId);
    return typeof note === "string" ? note : "";
  }

  async function setTxNote(txId: string, text: string): Promise<void> {
    const note = cleanNote(text);
    if (!txId || note === getTxNote(txId)) return;
    await notes.change((changed) => {
      if (note) changed.set(txId, note);
      else changed.delete(txId);
    });
  }

  async function moveTxNote(fromId: string, toId: string): Promise<void> {
    const note = getTxNote(fromId);
    if (!note || getTxNote(toId)) return;
    await setTxNote(toId, note);
    await setTxNote(fromId, "");
  }

  return { getTxNote, setTxNote, moveTxNote };
}
