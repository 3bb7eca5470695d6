// The user's private notes on transactions. They stay on this computer.
import { readItem, writeItem } from "../../lib/page/page-storage.js";
import { state } from "../state.js";
import { MAX_NOTE_LENGTH } from "./tx-comment.js";

interface WrittenNote {
  note: string;
  /** The wallet that wrote it: notes of all wallets lie together, and none may be taken for another's. */
  walletFile: string;
}

const STORAGE_KEY = "zuderud_eviduv_tx_notes";

/** By transaction. A text alone is a note whose wallet was not written down. */
let notes: Map<string, WrittenNote | string> | undefined;

export function getTxNote(txId: string): string {
  notes ??= readNotes();
  const stored = notes.get(txId);
  return typeof stored === "string" ? stored : (stored?.note ?? "");
}

/** An empty text removes the note. */
export function setTxNote(txId: string, text: string, walletFile = state.currentWalletFile): void {
  const note = text.trim().slice(0, MAX_NOTE_LENGTH);
  if (!txId || note === getTxNote(txId)) return;
  const changed = new Map(notes).set(txId, { note, walletFile });
  if (!note) changed.delete(txId);
  // What can't be kept must not look as if it were.
  if (writeItem(STORAGE_KEY, JSON.stringify(Object.fromEntries(changed)))) notes = changed;
}

function readNotes() {
  try {
    const stored = JSON.parse(readItem(STORAGE_KEY)) as Record<string, WrittenNote | string>;
    return new Map(Object.entries(stored));
  } catch {
    return new Map<string, WrittenNote | string>();
  }
}
