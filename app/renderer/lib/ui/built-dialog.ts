import { render, type VNode } from "preact";

/** Puts a `Dialog` into the page, closed, or brings it up to date. */
export function renderDialog(dialog: VNode, id: string): HTMLDialogElement {
  const known = document.getElementById(id);
  const host = known?.parentElement ?? document.createElement("div");
  if (!known) {
    // The page's layout doesn't see it.
    host.style.display = "contents";
    document.body.append(host);
  }
  render(dialog, host);
  return host.firstElementChild as HTMLDialogElement;
}

/**
 * Shows a dialog whose buttons each have an answer as their value. Answers "" when the user dismisses
 * it, or has it before them already. The `suggested` answer is the one that Enter gives.
 */
export async function ask(dialog: HTMLDialogElement, suggested: string): Promise<string> {
  if (dialog.open) return "";
  dialog.returnValue = "";
  // A click beside it closes it too.
  dialog.closedBy = "any";
  dialog.showModal();
  dialog.querySelector<HTMLElement>(`button[value="${suggested}"]`)?.focus();
  await new Promise((resolve) => dialog.addEventListener("close", resolve, { once: true }));
  return dialog.returnValue;
}
