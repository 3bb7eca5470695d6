import type { PendingHistoryRow } from "../../../contract/records/bitcoin.js";
import { Dialog } from "../../lib/ui/dialog.js";
import { find } from "../../lib/ui/dom.js";
import { ask, renderDialog } from "../../lib/ui/show-dialog.js";
import { giveUpConfirmText } from "./pending-send.js";

const DIALOG_ID = "giveUpConfirmDialog";

/** Enter keeps the payment, and so does any other way to close the question. */
export async function confirmGiveUp(payment: PendingHistoryRow): Promise<boolean> {
  // The open question's text must stay the one that the user is answering.
  if (find<HTMLDialogElement>(DIALOG_ID)?.open) return false;
  const { title, lines, cancelLabel, confirmLabel } = giveUpConfirmText(payment);
  const actions = (
    <>
      <button class="button primary" value="keep">
        {cancelLabel}
      </button>
      <button class="button danger" value="give-up">
        {confirmLabel}
      </button>
    </>
  );
  const dialog = renderDialog(
    <Dialog id={DIALOG_ID} title={title} actions={actions}>
      {lines.map((line) => (
        <p class="hint">{line}</p>
      ))}
    </Dialog>,
    DIALOG_ID,
  );
  return (await ask(dialog, "keep")) === "give-up";
}
