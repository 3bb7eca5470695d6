// The dialog that names an account of the open wallet.
import { Dialog } from "../ui/dialog.js";
import { $, setText, showLine, submitOnEnter } from "../ui/dom.js";
import { TextField } from "../ui/fields.js";
import { runSingleFlight } from "../ui/single-flight.js";

interface AccountLabelDialogProps {
  title: string;
  text?: string;
  maxLength: number;
  placeholder?: string;
  saveLabel: string;
}

interface AccountLabelRequest {
  /** Replaces the dialog's own title. */
  title?: string;
  label: string;
  /** An error that it throws is shown, and the label stays in its field. */
  save: (label: string) => Promise<unknown>;
}

/**
 * Looked up at each call, because the elements exist only once AccountLabelDialog has been
 * rendered.
 */
const getDialog = () => $<HTMLDialogElement>("accountLabelDialog");
const getField = () => $<HTMLInputElement>("accountLabelInput");
const showProblem = (text: string) => showLine("accountLabelError", text);

/**
 * The one dialog serves every account, so this holds the save function of the request opened last.
 */
let save: AccountLabelRequest["save"] = () => Promise.resolve();

export function AccountLabelDialog(props: AccountLabelDialogProps) {
  const { title, text, maxLength, placeholder, saveLabel } = props;
  return (
    <Dialog
      id="accountLabelDialog"
      title={title}
      text={text}
      actions={
        <>
          <button id="btnAccountLabelCancel" class="button">
            Cancel
          </button>
          <button id="btnAccountLabelOk" class="button primary" type="button">
            {saveLabel}
          </button>
        </>
      }
    >
      <TextField
        id="accountLabelInput"
        label="Name"
        maxLength={maxLength}
        placeholder={placeholder}
        messageId="accountLabelError"
      />
    </Dialog>
  );
}

/**
 * Call it once, after the dialog has been rendered: it binds listeners to elements that must
 * already exist.
 */
export function initAccountLabelDialog(): void {
  submitOnEnter(getDialog());
  $("btnAccountLabelOk").addEventListener("click", () => {
    void runSingleFlight("account-label", submit, { buttonId: "btnAccountLabelOk" });
  });
}

export function openAccountLabelDialog({
  title,
  label,
  save: saveLabel,
}: AccountLabelRequest): void {
  save = saveLabel;
  if (title) setText($("accountLabelDialogTitle"), title);
  // Clears the error that an earlier request may have left behind.
  showProblem("");
  getField().value = label;
  getDialog().showModal();
  // Selected once the dialog is showing, so that typing replaces the old label.
  getField().select();
}

async function submit(): Promise<void> {
  // Belongs to this submit alone. Say the user saves account 1, cancels while that is running and
  // opens account 2: the first signal is aborted, so the late result neither closes the second
  // dialog nor writes an error into it.
  const closed = new AbortController();
  getDialog().addEventListener("close", () => closed.abort(), { once: true });
  showProblem("");
  try {
    // The function is picked here, before the wait, so a request opened meanwhile doesn't change
    // where this label goes. The text is passed on as typed, untrimmed.
    await save(getField().value);
    // The dialog may be open for another account by now.
    if (!closed.signal.aborted) getDialog().close();
  } catch (error) {
    if (!closed.signal.aborted) showProblem((error as Error).message);
  }
}
