import { Dialog } from "./dialog.js";
import { ask, renderDialog } from "./show-dialog.js";

interface Question {
  id: string;
  title: string;
  text: string;
  /** Shown as a separate paragraph. */
  consequence?: string;
  yes: string;
  no?: string;
  /** Marks the yes button as dangerous, and makes Enter answer no. */
  isDangerous?: boolean;
}

/** Asks a yes-or-no question. Dismissing it means no. */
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
