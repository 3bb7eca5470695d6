// Opens the folder with the wallet files, from the welcome view and from Settings.
import { $ } from "../ui/dom.js";
import { sayInRow } from "./settings-note.js";

/** `reveal` returns the folder that it has opened. */
export function initRevealFolder(reveal: () => Promise<string>): void {
  $("btnWelcomeRevealFolder").addEventListener("click", () => revealFolder(reveal, "welcomeNote"));
  const revealAndTell = async () => {
    const folder = await reveal();
    sayInRow("revealFolderNote", describeBackup(folder, (await zano.getPaths()).userData));
  };
  $("btnSettingsRevealFolder").addEventListener("click", () =>
    revealFolder(revealAndTell, "revealFolderNote"),
  );
}

/** A development run keeps its settings, notes and contacts apart from the wallets. */
function describeBackup(folder: string, userData: string): string {
  const allWallets = folder.replace(/[\\/][^\\/]+$/, "");
  const folders = [...new Set([allWallets, userData])].map((name) => `“${name}”`).join(" and ");
  return `This folder holds only one network’s wallets. To back up all networks, notes and contacts, copy ${folders}. Quit the application before you put such a copy back.`;
}

export function revealFolder(reveal: () => Promise<unknown>, noteId: string): void {
  sayInRow(noteId, "");
  reveal().catch(({ message }: Error) => sayInRow(noteId, message, { problem: true }));
}
