// Opens the folder with the wallet files, from the welcome view and from Settings.
import { $ } from "../ui/dom.js";
import { sayInRow } from "./settings-note.js";

/** Maps a button's id to the id of the line that shows why it failed. */
const REVEAL_BUTTONS = {
  btnWelcomeRevealFolder: "welcomeNote",
  btnSettingsRevealFolder: "revealFolderNote",
};

export function initRevealFolder(reveal: () => Promise<unknown>): void {
  for (const [id, noteId] of Object.entries(REVEAL_BUTTONS)) {
    $(id).addEventListener("click", () => revealFolder(reveal, noteId));
  }
}

export function revealFolder(reveal: () => Promise<unknown>, noteId: string): void {
  sayInRow(noteId, "");
  reveal().catch(({ message }: Error) => sayInRow(noteId, message, { problem: true }));
}
