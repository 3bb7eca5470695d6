// Asks about a network fee, apart from what it is paid for: once it is paid, nobody can give it back.
import type { ComponentChildren } from "preact";
import { ask, renderDialog } from "../ui/built-dialog.js";
import { Dialog } from "../ui/dialog.js";

interface FeeQuestion {
  title: string;
  /** What is paid. */
  children: ComponentChildren;
  /** Why the fee is unusual. Without any, going on is what is suggested. */
  reasons: string[];
  note: string;
  confirmLabel: string;
}

const DIALOG_ID = "feeConfirmDialog";

/** Until the answer is handed back, which is a moment after the dialog has closed. */
let isAsking = false;

/** One question at a time: a second one is answered with no. So is one that the user doesn't answer. */
export async function askAboutFee(question: FeeQuestion): Promise<boolean> {
  if (isAsking) return false;
  isAsking = true;
  try {
    const dialog = renderDialog(<FeeDialog {...question} />, DIALOG_ID);
    return (await ask(dialog, question.reasons.length ? "cancel" : "pay")) === "pay";
  } finally {
    isAsking = false;
  }
}

function FeeDialog({ title, children, reasons, note, confirmLabel }: FeeQuestion) {
  const isUnusual = reasons.length > 0;
  return (
    <Dialog
      id={DIALOG_ID}
      title={title}
      actions={
        <>
          <button class={isUnusual ? "button primary" : "button"} value="cancel">
            Cancel
          </button>
          <button class={isUnusual ? "button danger" : "button primary"} value="pay">
            {confirmLabel}
          </button>
        </>
      }
    >
      {children}
      {isUnusual && (
        <div>
          {reasons.map((reason) => (
            <p class="error">{reason}</p>
          ))}
        </div>
      )}
      <p class="hint">{note}</p>
    </Dialog>
  );
}
