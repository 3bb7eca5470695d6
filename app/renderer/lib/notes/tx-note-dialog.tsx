// The one editor for the notes of all transactions.
import { Dialog } from "../ui/dialog.js";
import { $ } from "../ui/dom.js";
import { TextField } from "../ui/fields.js";
import { MAX_NOTE_LENGTH, PRIVATE_NOTE_HINT, type TxNotes } from "./tx-notes.js";

/** The dialog closes by itself with each of its buttons. */
export function TxNoteDialog() {
  return (
    <Dialog
      id="txNoteDialog"
      title="Transaction note"
      text={PRIVATE_NOTE_HINT}
      actions={
        <>
          <button id="btnTxNoteRemove" class="button danger">
            Remove
          </button>
          <button id="btnTxNoteCancel" class="button">
            Cancel
          </button>
          <button id="btnTxNoteSave" class="button primary">
            Save note
          </button>
        </>
      }
    >
      <TextField
        id="txNoteInput"
        label="Note"
        lines={3}
        maxLength={MAX_NOTE_LENGTH}
        placeholder="Private note for this transaction"
      />
    </Dialog>
  );
}

/** Called once at the start of a page: a note is edited only in the session that opened it. */
export function initTxNoteDialog(onSessionChange: (listener: () => void) => void): void {
  const dialog = $<HTMLDialogElement>("txNoteDialog");
  // A click beside it; one that only ends there, as when text is selected, doesn't count.
  dialog.setAttribute("closedby", "any");
  onSessionChange(() => dialog.close());
}

export function openTxNoteDialog(
  txId: string,
  { getTxNote, setTxNote }: TxNotes,
  onSave: () => void,
): void {
  if (!txId) return;
  const note = getTxNote(txId);
  const field = $<HTMLTextAreaElement>("txNoteInput");
  const save = (text: string) => {
    setTxNote(txId, text);
    onSave();
  };
  field.value = note;
  $("btnTxNoteSave").onclick = () => save(field.value);
  $("btnTxNoteRemove").onclick = () => save("");
  $("btnTxNoteRemove").hidden = !note;
  $<HTMLDialogElement>("txNoteDialog").showModal();
  field.focus();
}
