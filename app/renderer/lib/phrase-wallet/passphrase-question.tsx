import { describeOuterBlanks, removeOuterBlanks } from "../../../contract/typed-password.js";
import { Dialog } from "../ui/dialog.js";
import { ask, renderDialog } from "../ui/show-dialog.js";

const ID = "passphraseBlankDialog";

/**
 * Asks about a blank at an end of a restored wallet's passphrase: another program may have kept it when the wallet was
 * created. Returns the passphrase to use, or null if the user dismisses the question.
 */
export async function askAboutBlanks(passphrase: string): Promise<string | null> {
  const blanks = describeOuterBlanks(passphrase);
  if (!blanks) return passphrase;
  const dialog = renderDialog(
    <Dialog
      id={ID}
      title={`Your passphrase ${blanks}`}
      text="Is it part of the passphrase? It may only have come along when you copied the text. If the restored wallet is empty, restore it again and give the other answer."
      actions={
        <>
          <button class="button" value="keep">
            Keep it
          </button>
          <button class="button primary" value="remove">
            Remove it
          </button>
        </>
      }
    />,
    ID,
  );
  const answer = await ask(dialog, "remove");
  if (!answer) return null;
  return answer === "keep" ? passphrase : removeOuterBlanks(passphrase);
}
