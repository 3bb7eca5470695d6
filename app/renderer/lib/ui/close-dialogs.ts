/** Called when the wallet locks: some dialogs show secrets, and all would cover the unlock prompt. */
export function closeDialogs(): void {
  for (const dialog of document.querySelectorAll<HTMLDialogElement>("dialog[open]")) dialog.close();
}
