// A new wallet's seed leaves the screen with its view, perhaps before the user has written it down.
import { askYesOrNo } from "../../lib/ui/question.js";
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
  return askYesOrNo({
    id: "leaveSeedDialog",
    title: "Have you written down your seed phrase?",
    text: "Without these words nobody can restore this wallet. You find them again under Settings → Show seed & keys.",
    no: "Stay here",
    yes: "Leave",
    isDangerous: true,
  });
}
