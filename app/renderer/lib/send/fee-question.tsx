// Asks about a network fee separately from the payment itself, because a fee can't be refunded.
import type { ComponentChildren } from "preact";
import { Dialog } from "../ui/dialog.js";
import { ask, renderDialog } from "../ui/show-dialog.js";

interface FeeQuestion {
  title: string;
  /** Describes what is paid. */
  children: ComponentChildren;
  /** Why the fee is unusual. Without any reasons, the dialog suggests going on. */
  reasons: string[];
  hint: string;
  confirmLabel: string;
}

const DIALOG_ID = "feeConfirmDialog";

/** Stays true until the answer has been returned, which is a moment after the dialog has closed. */
let isAsking = false;

/** Asks one question at a time. Returns false for a second one, and if the user closes the question. */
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

function FeeDialog({ title, children, reasons, hint, confirmLabel }: FeeQuestion) {
  const isUnusual = reasons.length > 0;
  return (
    <Dialog
      id={DIALOG_ID}
      title={title}
      firstWords="feeConfirmDetails"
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
      <div id="feeConfirmDetails">
        {children}
        {isUnusual && (
          <div>
            {reasons.map((reason) => (
              <p class="error">{reason}</p>
            ))}
          </div>
        )}
      </div>
      <p class="hint">{hint}</p>
    </Dialog>
  );
}
