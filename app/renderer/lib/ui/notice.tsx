import { Dialog } from "./dialog.js";
import { ask, renderDialog } from "./show-dialog.js";

interface Notice {
  id: string;
  title: string;
  text: string;
  /** Set if the notice may come while the user is already typing something else. */
  isLate?: boolean;
}

/** Tells the user why the action they just asked for can't happen. */
export function showNotice(notice: Notice): void {
  void tell(notice);
}

/** Resolves when the user has closed the notice. */
export async function tell({ id, title, text, isLate }: Notice): Promise<void> {
  const actions = <button class="button primary">OK</button>;
  const dialog = renderDialog(<Dialog id={id} title={title} text={text} actions={actions} />, id);
  await ask(dialog, isLate ? null : "");
}
