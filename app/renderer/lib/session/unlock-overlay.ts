// What the unlock prompt shows, and which of its controls are enabled.
import type { Chain } from "../../../contract/networks.js";
import { keepFocusInSight } from "../page/views.js";
import { closeDialogs } from "../ui/close-dialogs.js";
import { $, setText } from "../ui/dom.js";
import { initPasswordReveal, revealPassword } from "./reveal-password.js";
import { showUnlockNotes } from "./unlock-notes.js";
import { unlockPromptIds } from "./unlock-prompt.js";

const FORGOTTEN_PASSWORD_ADVICE =
  "If you have this wallet’s words, you can restore it under a new password: choose “Switch wallet”, then “Restore From Backup” (it may be under “⋯”). If it was in a wallet group, also try a master password that its group once had.";

export interface UnlockOverlayOptions {
  chain: Chain;
  /** The name of the wallet that the prompt is for. */
  getWalletName: () => string;
  /** Resets the parts that only this page's prompt has, each time it is shown or hidden. */
  resetOwnParts?: () => void;
}

export interface UnlockActions {
  /** Ok, and Enter in the password field. */
  unlock: (password: string) => unknown;
  /** Also possible while an attempt runs. */
  cancel: () => unknown;
  switchWallet: () => unknown;
}

export type UnlockOverlay = ReturnType<typeof createUnlockOverlay>;

export function createUnlockOverlay(options: UnlockOverlayOptions) {
  const { chain, getWalletName, resetOwnParts } = options;
  const ids = unlockPromptIds(chain);
  const passwordField = () => $<HTMLInputElement>("unlockPassword");
  /** How many typed passwords were wrong since the prompt was shown. */
  let refusals = 0;

  function initUnlockOverlay({ unlock, cancel, switchWallet }: UnlockActions): void {
    const submit = () => void unlock(passwordField().value);
    // A double click means one Ok.
    $("btnUnlock").addEventListener("click", ({ detail }) => detail < 2 && submit());
    passwordField().addEventListener("keydown", ({ key }) => {
      if (key === "Enter") submit();
      else if (key === "Escape") void cancel();
    });
    $(ids.cancel).addEventListener("click", () => void cancel());
    $("btnUnlockSwitch").addEventListener("click", () => void switchWallet());
    initPasswordReveal();
  }

  function showUnlockOverlay(): void {
    closeDialogs();
    setText($(ids.walletName), getWalletName());
    reset();
    void showUnlockNotes({ chain });
    $("unlockOverlay").classList.remove("hidden");
    passwordField().focus();
    // Measurements of the start end here.
    performance.mark("unlock-prompt");
  }

  function hideUnlockOverlay(): void {
    reset();
    $("unlockOverlay").classList.add("hidden");
    keepFocusInSight();
  }

  function showMessage(text: string, tone: "progress" | "error" = "progress"): void {
    const line = $(ids.message);
    setText(line, text);
    line.classList.toggle("error", tone === "error");
  }

  function isShowing(advice: string): boolean {
    return $(ids.message).textContent.includes(advice);
  }

  /** Whether the prompt is waiting for the user, who hasn't started typing. */
  function isWaiting(): boolean {
    const isShown = !$("unlockOverlay").classList.contains("hidden");
    return isShown && !passwordField().disabled && !passwordField().value;
  }

  function clearPassword(): void {
    passwordField().value = "";
  }

  /** Rejects a password, and lets the user type the next one into an empty field. */
  function refusePassword(problem: string): void {
    clearPassword();
    passwordField().focus();
    showMessage(problem, "error");
  }

  /** Called after a typed password was refused, and the message says so. */
  function noteRefusal(): void {
    refusals += 1;
    const message = $(ids.message);
    if (refusals > 1) setText(message, `${message.textContent} ${FORGOTTEN_PASSWORD_ADVICE}`);
  }

  /** While an attempt runs, only its Cancel can be used. */
  function holdControls(): void {
    for (const id of ["btnUnlock", "btnUnlockSwitch", "unlockPassword"]) setDisabled(id, true);
    setText($("btnUnlock"), "Unlocking…");
  }

  function freeControls(): void {
    for (const id of ["btnUnlock", "btnUnlockSwitch", "unlockPassword", ids.cancel]) {
      setDisabled(id, false);
    }
    setText($("btnUnlock"), "Ok");
    passwordField().focus();
    // The rejected password is selected, so that typing replaces it.
    passwordField().select();
  }

  /** Shown while an attempt takes a moment to stop. */
  function showCancelling(): void {
    setDisabled(ids.cancel, true);
    showMessage("Cancelling…");
  }

  function reset(): void {
    refusals = 0;
    clearPassword();
    revealPassword(false);
    showMessage("");
    resetOwnParts?.();
  }

  return {
    initUnlockOverlay,
    showUnlockOverlay,
    hideUnlockOverlay,
    showMessage,
    isShowing,
    isWaiting,
    clearPassword,
    refusePassword,
    noteRefusal,
    holdControls,
    freeControls,
    showCancelling,
  };
}

function setDisabled(id: string, isDisabled: boolean): void {
  $(id).toggleAttribute("disabled", isDisabled);
}
