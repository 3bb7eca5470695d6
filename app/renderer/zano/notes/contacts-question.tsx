// Asks once whether a wallet that shares its notes should share the contact book too.
import { Dialog } from "../../lib/ui/dialog.js";
import { showNotice } from "../../lib/ui/notice.js";
import { ask, renderDialog } from "../../lib/ui/show-dialog.js";
import { currentSession, isWalletOpen } from "../state.js";
import { chooseContactsSync } from "./sharing.js";
import { getNotesStatus } from "./status.js";

const ID = "contactsSyncMigrateDialog";
/** Lets the user see the wallet first. */
const FIRST_LOOK_MS = 1500;
const AFTER_DIALOG_MS = 400;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Called after each unlock. A dismissed question comes back after the next one. */
export async function offerContactsSync(): Promise<void> {
  // Tied to the session at the time of the call, so that each check after a wait notices if the
  // user has locked or switched the wallet.
  const isCurrent = currentSession();
  const isDue = () => isCurrent() && isWalletOpen() && getNotesStatus()?.contactsPrompt;
  if (!isDue()) return;
  await pause(FIRST_LOOK_MS);
  // Waits for open dialogs one at a time, and looks again after each pause because closing one may
  // lead to another. There is no time limit: the question waits as long as a dialog stays open.
  for (let other; (other = document.querySelector("dialog[open]"));) {
    await new Promise((resolve) => other.addEventListener("close", resolve, { once: true }));
    await pause(AFTER_DIALOG_MS);
  }
  // Checked again, as the wallet may have been closed or the question settled during the waits.
  if (!isDue()) return;

  const answer = await ask(renderDialog(<ContactsSyncDialog />, ID), null);
  // A dismissed dialog saves nothing, which is why the question can come back.
  if (!answer || !isCurrent()) return;
  const problem = await chooseContactsSync(answer === "yes");
  // A "no" that was saved ends silently. A "yes" is confirmed, and a problem is shown for either
  // answer, unless the session has changed meanwhile.
  if (!isCurrent() || (answer === "no" && !problem)) return;
  showNotice({
    id: "contactsSyncResult",
    title: problem ? "Your choice could not be saved" : "Contact Book sync is on",
    text: problem || "Contacts now stay in sync with co-holders.",
    isLate: true,
  });
}

/**
 * The button values "yes" and "no" are what offerContactsSync compares the answer with.
 */
function ContactsSyncDialog() {
  return (
    <Dialog
      id={ID}
      title="Also sync your Contact Book?"
      text="This wallet already shares transaction notes with everyone holding its seed. Zuderud Eviduv can now keep your Contact Book in sync the same way — end-to-end encrypted, so the sync server can never read your contacts."
      actions={
        <>
          <button id="btnContactsSyncDecline" class="button" value="no">
            No, keep contacts local
          </button>
          <button id="btnContactsSyncAccept" class="button primary" value="yes">
            Sync contacts
          </button>
        </>
      }
    />
  );
}
