import { ask, renderDialog } from "./built-dialog.js";
import { Dialog } from "./dialog.js";

interface Notice {
  id: string;
  title: string;
  text: string;
}

/** Tells the user why the action they just asked for can't happen. */
export function showNotice({ id, title, text }: Notice): void {
  const actions = <button class="button primary">OK</button>;
  void ask(renderDialog(<Dialog id={id} title={title} text={text} actions={actions} />, id), "");
}
