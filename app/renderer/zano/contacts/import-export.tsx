// Moves the contact book to another computer, as a file.
import type { BookMessage } from "../../lib/contacts/contact-rows.js";
import { Dialog } from "../../lib/ui/dialog.js";
import { $ } from "../../lib/ui/dom.js";
import { ask, renderDialog } from "../../lib/ui/show-dialog.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { currentSession } from "../state.js";
import { afterChange, contactStore } from "./contact-list.js";

/**
 * Wires the two contact file buttons to the main process, reached through `zano`, and reports each
 * outcome through the `say` callback. Both actions share one wrapper: a returned message is shown
 * as it is, a thrown error becomes a problem message, and undefined means that the user cancelled.
 * Export is a single request. Import takes two: a preview that counts conflicts and deleted
 * contacts, then a commit that carries the user's answers to up to two questions. The contact list
 * is refreshed only after a successful commit.
 */
const BUTTONS = { buttonIds: ["btnImportContacts", "btnExportContacts"] };
const CONFLICT_DIALOG = "contactImportConflictDialog";
const DELETED_DIALOG = "contactImportDeletedDialog";

const countContacts = (count: number) => `${count} contact${count === 1 ? "" : "s"}`;
const told = (text: string): BookMessage => ({ text, isProblem: false });

export function ImportExportButtons() {
  return (
    <>
      <button id="btnImportContacts" class="button outline compact" type="button">
        Import
      </button>
      <button id="btnExportContacts" class="button outline compact" type="button">
        Export
      </button>
    </>
  );
}

export function initImportExport(say: (message?: BookMessage) => void): void {
  const bind = (id: string, verb: string, run: () => Promise<BookMessage | undefined>) =>
    $(id).addEventListener("click", () => {
      const action = async () => {
        // An error without a message still gives a full sentence, such as "Import failed: unknown
        // error".
        const problem = (error: Error) => ({
          text: `${verb} failed: ${error.message || "unknown error"}`,
          isProblem: true,
        });
        // `run` is an async function, so whatever it throws arrives here as a rejection and
        // reaches `problem`. After a cancel, `say` is called with undefined.
        say(await run().catch(problem));
      };
      // Import and export pass the same key, so they count as one flight, and both buttons are
      // handed over whichever was clicked.
      void runSingleFlight("contact-file", action, BUTTONS);
    });
  bind("btnExportContacts", "Export", exportContacts);
  bind("btnImportContacts", "Import", importContacts);
}

/** Like an import, returns nothing if the user cancels. */
async function exportContacts(): Promise<BookMessage | undefined> {
  // A book with a fault may list no contacts without being empty, so in that case the export still
  // goes to the main process.
  const isEmpty = !contactStore.getContacts().length && !contactStore.describeFault();
  if (isEmpty) return told("No contacts to export yet.");
  const answer = await zano.contactsExport();
  if (answer.ok) return told(`Exported ${countContacts(answer.count)}.`);
  // An answer that is neither ok nor has an error is a cancel, and the function ends without a
  // message.
  if ("error" in answer) throw new Error(answer.error);
}

async function importContacts(): Promise<BookMessage | undefined> {
  // Taken before the first await, so that a session change while the preview is pending is noticed
  // below.
  const isCurrent = currentSession();
  const preview = await zano.contactsImportPreview();
  if ("error" in preview) throw new Error(preview.error);
  // The question would cover the unlock prompt.
  if (!preview.ok || !isCurrent()) return;
  const { filePath, conflicts, deleted } = preview;
  // Without conflicts there is nothing to ask, and "keep" makes `replaceConflicts` false.
  const choice = conflicts ? await askAboutConflicts(conflicts) : "keep";
  // If the first question was closed, `choice` is "" and the second isn't asked. "leave" only
  // fills the gap then, as the next line returns anyway.
  const deletedChoice = choice && deleted ? await askAboutDeleted(deleted) : "leave";
  if (!choice || !deletedChoice) return;
  // Sent only once the needed questions are answered. With 2 conflicts, 0 deleted and the answer
  // "replace", it gets `replaceConflicts` true and `withDeleted` false.
  const answer = await zano.contactsImportCommit({
    filePath,
    replaceConflicts: choice === "replace",
    withDeleted: deletedChoice === "add",
  });
  if (!answer.ok) throw new Error(answer.error);
  await afterChange();
  const { added, replaced, skipped } = answer;
  // A count of zero leaves 0 in the list, which `filter(Boolean)` drops. 3 added, 0 replaced and 2
  // skipped give "Imported 3 contacts, skipped 2."
  const rest = [replaced && `replaced ${replaced}`, skipped && `skipped ${skipped}`];
  return told(`${[`Imported ${countContacts(added)}`, ...rest].filter(Boolean).join(", ")}.`);
}

/** Returns "" if the user closes the question. */
function askAboutConflicts(count: number): Promise<string> {
  const subject =
    count === 1
      ? "1 imported contact matches existing ones"
      : `${count} imported contacts match existing ones`;
  // The buttons' values are the answers that `importContacts` compares with, so both places must
  // change together.
  const dialog = (
    <Dialog
      id={CONFLICT_DIALOG}
      title="Some contacts differ"
      text={`${subject} but with different details. Keep your existing versions, or replace them with the imported ones?`}
      actions={
        <>
          <button id="btnImportReplace" class="button" value="replace">
            Replace with imported
          </button>
          <button id="btnImportKeepExisting" class="button primary" value="keep">
            Keep existing
          </button>
        </>
      }
    />
  );
  return ask(renderDialog(dialog, CONFLICT_DIALOG), "keep");
}

/** Returns "" if the user closes the question. */
function askAboutDeleted(count: number): Promise<string> {
  // The pronoun goes into the buttons as well as the text, so that both agree with the count.
  const [subject, them] =
    count === 1
      ? ["1 contact in this file was", "it"]
      : [`${count} contacts in this file were`, "them"];
  const dialog = (
    <Dialog
      id={DELETED_DIALOG}
      title="Some contacts were deleted"
      text={`${subject} deleted from your Contact Book, or got another address. Leave ${them} out, or add ${them} again?`}
      actions={
        <>
          <button id="btnImportAddDeleted" class="button" value="add">
            Add {them} again
          </button>
          <button id="btnImportLeaveDeleted" class="button primary" value="leave">
            Leave {them} out
          </button>
        </>
      }
    />
  );
  return ask(renderDialog(dialog, DELETED_DIALOG), "leave");
}
