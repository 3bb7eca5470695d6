import { ask, renderDialog } from "./built-dialog.js";
import { Dialog } from "./dialog.js";

interface Notice {
  /** Of the dialog. */
  id: string;
  title: string;
  text: string;
}

/** Tells the user why what was just asked for doesn't happen. */
export function showNotice({ id, title, text }: Notice): void {
  const actions = <button class="button primary">OK</button>;
  void ask(renderDialog(<Dialog id={id} title={title} text={text} actions={actions} />, id), "");
}
