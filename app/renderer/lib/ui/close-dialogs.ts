/** For a lock: some have secrets in them, and all would lie above the unlock prompt. */
export function closeDialogs(): void {
  for (const dialog of document.querySelectorAll<HTMLDialogElement>("dialog[open]")) dialog.close();
}
