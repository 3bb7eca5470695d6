// A new wallet's seed leaves the screen with its view, perhaps before the user has written it down.
import { ask, renderDialog } from "../../lib/ui/built-dialog.js";
import { Dialog } from "../../lib/ui/dialog.js";
import { isSeedBackupShown } from "../views.js";

/** The window can be closed on it, too. Then the browser asks, in its own words. */
export function initSeedQuestion(): void {
  addEventListener("beforeunload", (event) => {
    if (isSeedBackupShown()) event.preventDefault();
  });
}

/** Answers true at once while no new seed is on screen. */
export async function mayLeaveSeedBackup(): Promise<boolean> {
  if (!isSeedBackupShown()) return true;
  const dialog = renderDialog(
    <Dialog
      id="leaveSeedDialog"
      title="Have you written down your seed phrase?"
      text="Without these words nobody can restore this wallet. You find them again under Settings → Show seed & keys."
      actions={
        <>
          <button class="button" value="">
            Stay here
          </button>
          <button class="button danger" value="yes">
            Leave
          </button>
        </>
      }
    />,
    "leaveSeedDialog",
  );
  return (await ask(dialog, "")) === "yes";
}
