import { ask, renderDialog } from "./built-dialog.js";
import { Dialog } from "./dialog.js";

interface Question {
  /** Of the dialog. */
  id: string;
  title: string;
  text: string;
  /** A paragraph of its own. */
  consequence?: string;
  yes: string;
  no?: string;
  /** Enter says no. */
  isDangerous?: boolean;
}

/** Asks for a yes or no. Whoever puts the question away says no. */
export async function askYesOrNo(question: Question): Promise<boolean> {
  const { id, title, text, consequence, yes, no = "Cancel", isDangerous } = question;
  const actions = (
    <>
      <button class="button" value="">
        {no}
      </button>
      <button class={isDangerous ? "button danger" : "button primary"} value="yes">
        {yes}
      </button>
    </>
  );
  const dialog = renderDialog(
    <Dialog id={id} title={title} text={text} actions={actions}>
      {consequence && <p>{consequence}</p>}
    </Dialog>,
    id,
  );
  return (await ask(dialog, isDangerous ? "" : "yes")) === "yes";
}
