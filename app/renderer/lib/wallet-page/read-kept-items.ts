// Reads the data that must not be lost, before any part of the page depends on it.
import { loadKeptItems } from "../page/kept-items.js";
import { askYesOrNo } from "../ui/question.js";
import { UNREAD_DIALOG } from "./tell-damage.js";

interface UnreadFile {
  file: string;
  holds: string;
  /** What follows while the file is missing. */
  consequence: string;
}

/** Resolves once everything has been read, or the user continues without the rest. */
export async function readKeptItems(): Promise<void> {
  for (;;) {
    const unread = await findUnreadFiles();
    if (!unread.length || !(await askToReadAgain(unread))) return;
  }
}

async function findUnreadFiles(): Promise<UnreadFile[]> {
  const [item, settings] = await Promise.all([
    loadKeptItems(),
    zano.configFindUnread().catch(() => ""),
  ]);
  const unread: UnreadFile[] = [];
  if (settings) {
    unread.push({
      file: settings,
      holds: "Your settings",
      consequence: "the default settings apply, and changes to them last only until you quit",
    });
  }
  if (item) {
    unread.push({
      file: item.unreadFile,
      holds: "Notes, contacts, swaps or unconfirmed payments",
      consequence: "payments and swaps that need it are refused",
    });
  }
  return unread;
}

function askToReadAgain(unread: UnreadFile[]): Promise<boolean> {
  const losses = unread.map(({ holds }) => `${holds} can't be read right now.`).join(" ");
  const files = unread.map(({ file }) => file).join(", ");
  const consequences = unread.map(({ consequence }) => consequence).join(", and ");
  return askYesOrNo({
    ...UNREAD_DIALOG,
    text: `${losses} Make sure that no other program is using their file, then try again. ${files}`,
    consequence: `Your data isn't changed. If you continue without it, ${consequences}.`,
    yes: "Try again",
    no: "Continue without it",
  });
}
