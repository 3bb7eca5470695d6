// The one editor for the notes of all transactions.
import { $ } from "../../lib/ui/dom.js";
import { onSessionChange } from "../state.js";
import { getTxNote, setTxNote } from "./tx-notes.js";

let edited: { txId: string; onSave: () => void } | undefined;

export function openTxNoteDialog(txId: string, onSave: () => void): void {
  const dialog = $<HTMLDialogElement>("txNoteDialog");
  if (!txId) return;
  edited = { txId, onSave };
  const note = getTxNote(txId);
  const field = $<HTMLTextAreaElement>("txNoteInput");
  field.value = note;
  $("btnTxNoteRemove").hidden = !note;
  dialog.showModal();
  field.focus();
}

/** The dialog closes by itself with each of its buttons. */
export function initTxNoteDialog(): void {
  const dialog = $<HTMLDialogElement>("txNoteDialog");
  // A click beside it; one that only ends there, as when text is selected, doesn't count.
  dialog.setAttribute("closedby", "any");
  $("btnTxNoteSave").onclick = () => save($<HTMLTextAreaElement>("txNoteInput").value);
  $("btnTxNoteRemove").onclick = () => save("");
  onSessionChange(() => dialog.close());
}

function save(text: string): void {
  if (!edited) return;
  setTxNote(edited.txId, text);
  edited.onSave();
}
