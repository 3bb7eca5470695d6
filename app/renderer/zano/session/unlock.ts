// The unlock prompt. What its buttons do while nothing is under way is here, the unlocking beside it.
import { initPasswordReveal } from "../../lib/session/reveal-password.js";
import { $ } from "../../lib/ui/dom.js";
import { state } from "../state.js";
import { isUnlockInProgress, unlockState } from "../unlock-state.js";
import { setSettingsActiveTab, switchView } from "../views.js";
import { renderSidebarAccountCard } from "../wallet/balances/sidebar-card.js";
import { leaveWallet, refreshLockButtonState } from "./lock.js";
import { restorePendingWalletSwitch } from "./open-wallet.js";
import { cancelUnlock, unlockAndAutoStart } from "./unlock-attempt.js";
import { closePrompt, passwordField } from "./unlock-prompt.js";

export function initUnlock(): void {
  $("btnUnlock").addEventListener("click", submitUnlock);
  $("btnUnlockCancel").addEventListener("click", cancel);
  $("btnUnlockChangeNode").addEventListener("click", changeNode);
  $("btnUnlockSwitch").addEventListener("click", switchWallet);
  $("unlockPassword").addEventListener("keydown", ({ key }) => {
    if (key === "Enter") submitUnlock();
    if (key === "Escape") cancel();
  });
  initPasswordReveal();
}

function submitUnlock(): void {
  void unlockAndAutoStart(passwordField().value);
}

function cancel(): void {
  if (isUnlockInProgress()) cancelUnlock();
  else leavePrompt();
}

/** Back to the wallet that was open before, or else to the list of wallets. */
function leavePrompt(): void {
  closePrompt();
  unlockState.tryAnyway = false;
  if (restorePendingWalletSwitch()) return;
  leaveWallet();
  state.currentWalletFile = "";
  renderSidebarAccountCard();
  void refreshLockButtonState();
  switchView("welcome");
}

function changeNode(): void {
  closePrompt();
  unlockState.tryAnyway = false;
  switchView("settings");
  setSettingsActiveTab("info");
}

function switchWallet(): void {
  unlockState.pendingWalletSwitch = null;
  leavePrompt();
}
