// The note editor that all transactions share.
import { MAX_NOTE_LENGTH } from "../../../contract/limits.js";
import { Dialog } from "../ui/dialog.js";
import { $, setText, showLine } from "../ui/dom.js";
import { TextField } from "../ui/fields.js";
import { PRIVATE_NOTE_HINT, type TxNotes } from "./tx-notes.js";

const showProblem = (text: string) => showLine("txNoteProblem", text);

export function TxNoteDialog() {
  return (
    <Dialog
      id="txNoteDialog"
      title="Transaction note"
      text={PRIVATE_NOTE_HINT}
      actions={
        <>
          <button id="btnTxNoteRemove" class="button danger" type="button">
            Remove
          </button>
          <button id="btnTxNoteCancel" class="button">
            Cancel
          </button>
          <button id="btnTxNoteSave" class="button primary" type="button">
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
        messageId="txNoteProblem"
      />
    </Dialog>
  );
}

/** Called once at the start of a page: a note is edited only in the session that opened it. */
export function initTxNoteDialog(onSessionChange: (listener: () => void) => void): void {
  onSessionChange(() => $<HTMLDialogElement>("txNoteDialog").close());
}

/** The dialog closes once the note is saved. A note that can't be saved stays in its field. */
export function openTxNoteDialog(
  txId: string,
  { getTxNote, setTxNote, describeReaders }: TxNotes,
  onSave: () => void,
): void {
  if (!txId) return;
  const dialog = $<HTMLDialogElement>("txNoteDialog");
  const field = $<HTMLTextAreaElement>("txNoteInput");
  const note = getTxNote(txId);

  async function save(text: string): Promise<void> {
    const closed = new AbortController();
    dialog.addEventListener("close", () => closed.abort(), { signal: closed.signal });
    showProblem("");
    setSaving(true);
    const problem = await setTxNote(txId, text).then(
      () => "",
      (error: Error) => `Your note could not be saved. ${error.message}`,
    );
    if (!problem) onSave();
    // The dialog may be open for another note by now.
    if (closed.signal.aborted) return;
    setSaving(false);
    if (problem) showProblem(problem);
    else dialog.close();
  }

  setText(dialog.querySelector(".dialogHeader p"), describeReaders?.() ?? PRIVATE_NOTE_HINT);
  field.value = note;
  $("btnTxNoteSave").onclick = () => void save(field.value);
  $("btnTxNoteRemove").onclick = () => void save("");
  $("btnTxNoteRemove").hidden = !note;
  showProblem("");
  setSaving(false);
  dialog.showModal();
  field.focus();
}

function setSaving(isSaving: boolean): void {
  // A click outside also closes the dialog, unless it started inside, as when selecting text.
  $("txNoteDialog").setAttribute("closedby", isSaving ? "none" : "any");
  $<HTMLTextAreaElement>("txNoteInput").readOnly = isSaving;
  for (const id of ["btnTxNoteRemove", "btnTxNoteCancel", "btnTxNoteSave"]) {
    $<HTMLButtonElement>(id).disabled = isSaving;
  }
}
