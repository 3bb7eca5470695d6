import { Dialog } from "./dialog.js";
import { ask, renderDialog } from "./show-dialog.js";

interface Notice {
  id: string;
  title: string;
  text: string;
}

/** Tells the user why the action they just asked for can't happen. */
export function showNotice(notice: Notice): void {
  void tell(notice);
}

/** Resolves when the user has closed the notice. */
export async function tell({ id, title, text }: Notice): Promise<void> {
  const actions = <button class="button primary">OK</button>;
  await ask(renderDialog(<Dialog id={id} title={title} text={text} actions={actions} />, id), "");
}
