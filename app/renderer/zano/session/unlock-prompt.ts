// What the unlock prompt shows, and which of its controls can be used.
import { $, setText } from "../../lib/ui/dom.js";

export const passwordField = () => $<HTMLInputElement>("unlockPassword");

export function showHint(text: string, tone: "progress" | "error" = "progress"): void {
  setText($("unlockHint"), text);
  $("unlockHint").classList.toggle("error", tone === "error");
}

/** After a failure that another node could mend. */
export function offerChangeNode(isOffered: boolean): void {
  $("btnUnlockChangeNode").toggleAttribute("hidden", !isOffered);
}

/** While an attempt runs, only its Cancel can be used. */
export function holdPrompt(): void {
  for (const id of ["btnUnlock", "btnUnlockSwitch", "unlockPassword"]) setDisabled(id, true);
  setText($("btnUnlock"), "Unlocking…");
  offerChangeNode(false);
}

export function releasePrompt(): void {
  for (const id of ["btnUnlock", "btnUnlockSwitch", "unlockPassword", "btnUnlockCancel"]) {
    setDisabled(id, false);
  }
  setText($("btnUnlock"), "Ok");
  passwordField().focus();
}

export function showCancelling(): void {
  setDisabled("btnUnlockCancel", true);
  showHint("Cancelling…");
}

export function closePrompt(): void {
  passwordField().value = "";
  showHint("");
  offerChangeNode(false);
  $("unlockOverlay").classList.add("hidden");
}

function setDisabled(id: string, isDisabled: boolean): void {
  $(id).toggleAttribute("disabled", isDisabled);
}
