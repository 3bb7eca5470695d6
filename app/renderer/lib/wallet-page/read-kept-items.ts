// Reads the data that must not be lost, before any part of the page depends on it.
import { loadKeptItems } from "../page/kept-items.js";
import { askYesOrNo } from "../ui/question.js";

/** Resolves once everything has been read, or the user continues without the rest. */
export async function readKeptItems(): Promise<void> {
  for (;;) {
    const unread = await loadKeptItems();
    if (!unread || !(await askToReadAgain(unread.unreadFile))) return;
  }
}

function askToReadAgain(file: string): Promise<boolean> {
  return askYesOrNo({
    id: "unreadItemsDialog",
    title: "Some of your data can't be read",
    text: `Notes, contacts, swaps or unconfirmed payments are missing for now. Make sure that no other program uses their file, then try again. ${file}`,
    consequence:
      "Nothing in it is changed. If you continue without it, payments and swaps that have to be noted there are refused.",
    yes: "Try again",
    no: "Continue without it",
  });
}
