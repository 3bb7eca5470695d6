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
  /** Set if the question comes up by itself, perhaps while the user is typing. Enter then gives no answer. */
  isUnasked?: boolean;
}

/** Asks a yes-or-no question. Dismissing it means no. */
export async function askYesOrNo(question: Question): Promise<boolean> {
  const { id, title, text, consequence, yes, no = "Cancel", isDangerous, isUnasked } = question;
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
  const suggested = isDangerous ? "" : "yes";
  return (await ask(dialog, isUnasked ? null : suggested)) === "yes";
}
