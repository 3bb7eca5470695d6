import { $ } from "../ui/dom.js";

/** The Show button of the unlock prompt's password field. */
export function initPasswordReveal(): void {
  const field = $<HTMLInputElement>("unlockPassword");
  $("btnUnlockReveal").addEventListener("click", () => {
    revealPassword(field.type === "password");
    field.focus();
  });
}

export function revealPassword(isRevealed: boolean): void {
  $<HTMLInputElement>("unlockPassword").type = isRevealed ? "text" : "password";
  const button = $("btnUnlockReveal");
  button.title = button.ariaLabel = isRevealed ? "Hide password" : "Show password";
}
