// The buttons of the unlock prompt.
import { $ } from "../../lib/ui/dom.js";
import { isUnlockInProgress } from "../unlock-state.js";
import { setSettingsActiveTab, switchView } from "../views.js";
import { leaveUnlockPrompt, switchWallet } from "./open-wallet.js";
import { cancelUnlock, unlockAndAutoStart } from "./unlock-attempt.js";
import { hideUnlockOverlay, initUnlockOverlay } from "./unlock-prompt.js";

export function initUnlock(): void {
  initUnlockOverlay({ unlock: unlockAndAutoStart, cancel, switchWallet });
  $("btnUnlockChangeNode").addEventListener("click", changeNode);
  $("unlockPassword").addEventListener("keydown", ({ key }) => {
    if (key === "Escape") cancel();
  });
}

function cancel(): void {
  if (isUnlockInProgress()) cancelUnlock();
  else leaveUnlockPrompt();
}

function changeNode(): void {
  hideUnlockOverlay();
  switchView("settings");
  setSettingsActiveTab("info");
}
