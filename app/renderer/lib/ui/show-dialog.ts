import { render, type VNode } from "preact";

/** Adds a closed `Dialog` to the page, or updates the one that is there. */
export function renderDialog(dialog: VNode, id: string): HTMLDialogElement {
  const known = document.getElementById(id);
  const host = known?.parentElement ?? document.createElement("div");
  if (!known) {
    // Keeps the host out of the page's layout.
    host.style.display = "contents";
    document.body.append(host);
  }
  render(dialog, host);
  return host.firstElementChild as HTMLDialogElement;
}

/**
 * Shows a dialog that opens by itself. The dialog gets the focus, and not one of its buttons: the user may be
 * typing, and the next space would press it.
 */
export function showUnasked(dialog: HTMLDialogElement): void {
  dialog.showModal();
  dialog.focus();
}

/**
 * Shows a dialog and returns the value of the button that the user presses, or "" when they dismiss the
 * dialog or it is open already. Enter gives the `suggested` answer, which is null if the dialog opens by itself.
 */
export async function ask(dialog: HTMLDialogElement, suggested: string | null): Promise<string> {
  if (dialog.open) return "";
  dialog.returnValue = "";
  if (suggested === null) {
    showUnasked(dialog);
  } else {
    // A click outside the dialog closes it too.
    dialog.closedBy = "any";
    dialog.showModal();
    dialog.querySelector<HTMLElement>(`button[value="${suggested}"]`)?.focus();
    // The button may be far below what the user has to read first.
    dialog.scrollTop = 0;
  }
  await new Promise((resolve) => dialog.addEventListener("close", resolve, { once: true }));
  return dialog.returnValue;
}
