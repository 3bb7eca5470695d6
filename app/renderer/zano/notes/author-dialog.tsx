// Asks for the name that the wallet's other holders will see.
import { MAX_AUTHOR_LENGTH } from "../../../contract/limits.js";
import { Dialog } from "../../lib/ui/dialog.js";
import { $, setText } from "../../lib/ui/dom.js";
import { TextField } from "../../lib/ui/fields.js";
import { ask, renderDialog } from "../../lib/ui/show-dialog.js";

const ID = "notesSyncDialog";
const MISSING = "Enter a display name — co-holders see it next to your notes.";

/** Returns "" if the user cancels. */
export async function askForAuthor(lastAuthor = ""): Promise<string> {
  // The home folder is looked up only when there is no earlier name. This is awaited before the
  // dialog is rendered, so the field is filled from the start.
  const preset = lastAuthor || (await guessUserName());
  const dialog = renderDialog(<AuthorDialog />, ID);
  const field = $<HTMLInputElement>("notesSyncAuthor");
  // Trims before it cuts, so that leading blanks don't use up the allowed length.
  const readAuthor = () => field.value.trim().slice(0, MAX_AUTHOR_LENGTH);
  field.value = preset;
  showProblem("");
  // A name of only blanks stops the submit, which keeps the dialog open with the message showing.
  dialog.querySelector("form")!.onsubmit = (event) => {
    if (readAuthor()) return;
    event.preventDefault();
    showProblem(MISSING);
    field.focus();
  };
  // Not awaited yet: the text has to be selected while the dialog is open, and awaiting here would
  // put that off until the user has answered.
  const answer = ask(dialog, "enable");
  field.select();
  // Reads the field again, so the result is the name as it stood at the end. Any answer but
  // "enable" gives "".
  return (await answer) === "enable" ? readAuthor() : "";
}

function AuthorDialog() {
  return (
    <Dialog
      id={ID}
      title="Share notes with seed holders"
      text="Everyone who holds this wallet’s seed and shares notes too will see yours."
      actions={
        <>
          {/* This isn't a submit button, so that Enter doesn't press it. */}
          <button class="button" type="button" onClick={() => $<HTMLDialogElement>(ID).close()}>
            Cancel
          </button>
          <button id="btnNotesSyncEnable" class="button primary" value="enable">
            Enable sync
          </button>
        </>
      }
    >
      <TextField
        id="notesSyncAuthor"
        label="Display name shown next to your notes"
        placeholder="Your name"
        maxLength={MAX_AUTHOR_LENGTH}
        messageId="notesSyncDialogError"
      />
    </Dialog>
  );
}

function showProblem(text: string): void {
  setText($("notesSyncDialogError"), text);
  $("notesSyncDialogError").hidden = !text;
}

/** The user's home folder is usually named after them. */
async function guessUserName(): Promise<string> {
  const paths = await zano.getPaths().catch(() => null);
  const folder = /[\\/](?:Users|home)[\\/]([^\\/]+)/i;
  // Takes the folder right after Users or home: "/home/sam/.config/app" gives "sam", and
  // "C:\Users\Sam\AppData" gives "Sam". The wallet folder is tried only if the first path has no
  // match, and with neither the field starts empty.
  const name = folder.exec(paths?.userData ?? "") ?? folder.exec(paths?.walletsDir ?? "");
  return name?.[1]?.slice(0, MAX_AUTHOR_LENGTH) ?? "";
}
