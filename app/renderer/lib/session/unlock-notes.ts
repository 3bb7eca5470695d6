// Shows in the unlock prompt which settings lower the wallet's protection, since someone else may
// have changed them.
import type { Chain } from "../../../contract/networks.js";
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { readConfiguration } from "../page/configuration.js";
import { $ } from "../ui/dom.js";

type ProtectionSettings = Partial<Pick<WindowConfiguration, "crossChainUnlock" | "spendConfirm">>;

let showings = 0;

export function unlockNotesFor(config: ProtectionSettings | null, chain: Chain): string[] {
  const notes: string[] = [];
  if (config?.crossChainUnlock === "session") {
    notes.push(
      "“Keep unlocked across networks” is on: once you unlock this wallet, your other wallets that use the same password open without asking for it, until the wallet is locked or the app is closed.",
    );
  }
  if (config?.spendConfirm === false) {
    const place = chain === "zano" ? "" : " (set in Settings on the Zano network)";
    notes.push(
      `“Confirm password to send” is off${place}: sending from this wallet does not ask for your password.`,
    );
  }
  return notes;
}

/** Called whenever the unlock prompt is shown. Never throws: if the settings can't be read, there are no notes. */
export async function showUnlockNotes({ chain }: { chain: Chain }): Promise<void> {
  const container = $("unlockNotes");
  const showing = ++showings;
  paint(container, []);
  const config = await readConfiguration().catch(() => null);
  if (showing === showings) paint(container, unlockNotesFor(config, chain));
}

function paint(container: HTMLElement, notes: string[]): void {
  container.replaceChildren(
    ...notes.map((text) => {
      const note = document.createElement("p");
      note.className = "unlockNote";
      note.textContent = text;
      return note;
    }),
  );
  container.hidden = !notes.length;
}
