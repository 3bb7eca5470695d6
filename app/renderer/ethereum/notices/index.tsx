// Tells the user about payments that the wallet had stopped sending. Their rows in the history change too,
// but the user may not look there.
import type { TxNotice } from "../../../contract/records/ethereum.js";
import { Dialog } from "../../lib/ui/dialog.js";
import { find } from "../../lib/ui/dom.js";
import { renderDialog, showUnasked } from "../../lib/ui/show-dialog.js";
import { onEthState } from "../current-record.js";
import { refreshHistory } from "../history/rows.js";
import { currentSession, isUnlocked, onSessionChange } from "../state.js";
import { createTxNotices } from "./notice-queue.js";
import { txNoticeText } from "./notice-text.js";

const DIALOG_ID = "txNoticeDialog";

export function initNotices(): void {
  const { update, drop } = createTxNotices({ show: showNoticeDialog, seen: eth.noticeSeen });
  onEthState(({ txNotices }) => {
    if (update(txNotices).length) void refreshHistory().catch(() => {});
  });
  // The user may not be at the computer, so a notice on screen counts as unread.
  onSessionChange(() => {
    drop();
    find<HTMLDialogElement>(DIALOG_ID)?.close("");
  });
}

/** Returns whether the user dismissed the notice. */
async function showNoticeDialog(notice: TxNotice): Promise<boolean> {
  const isCurrent = currentSession();
  // If it opened while the user is busy with another dialog, a key press could close it unread.
  for (let other; (other = document.querySelector("dialog[open]"));) await closing(other);
  if (!isCurrent() || !isUnlocked()) return false;

  const { title, lines } = txNoticeText(notice);
  const dialog = renderDialog(
    <Dialog
      id={DIALOG_ID}
      title={title}
      actions={
        <button class="button primary" value="ok">
          OK
        </button>
      }
    >
      {lines.map((line) => (
        <p>{line}</p>
      ))}
    </Dialog>,
    DIALOG_ID,
  );
  let wasCancelled = false;
  dialog.oncancel = () => void (wasCancelled = true);
  dialog.returnValue = "";
  showUnasked(dialog);
  await closing(dialog);
  return wasCancelled || dialog.returnValue === "ok";
}

function closing(dialog: Element): Promise<unknown> {
  return new Promise((done) => dialog.addEventListener("close", done, { once: true }));
}
