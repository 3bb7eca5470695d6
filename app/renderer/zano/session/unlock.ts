// The buttons of the unlock prompt.
import { $ } from "../../lib/ui/dom.js";
import { initAttempts, isUnlockInProgress } from "../unlock-state.js";
import { setSettingsActiveTab, switchView } from "../views.js";
import { initMissingProgram } from "./missing-program.js";
import { leaveUnlockPrompt, switchWallet } from "./open-wallet.js";
import { cancelUnlock, openWallet, tellFailure } from "./unlock-attempt.js";
import { hideUnlockOverlay } from "./unlock-prompt.js";

export function initUnlock(): void {
  initAttempts({ openWallet, tellFailure, cancel, switchWallet });
  $("btnUnlockChangeNode").addEventListener("click", showSettings);
  initMissingProgram();
}

/**
 * During an attempt, ends only that attempt, and the prompt stays. Otherwise it leaves the prompt,
 * for the stashed wallet or the welcome view.
 */
function cancel(): void {
  if (isUnlockInProgress()) cancelUnlock();
  else leaveUnlockPrompt();
}

function showSettings(): void {
  // Has to come first: an attempt left running could still succeed and switch the user from
  // Settings to the wallet view.
  if (isUnlockInProgress()) cancelUnlock();
  hideUnlockOverlay();
  switchView("settings");
  setSettingsActiveTab("info");
}
