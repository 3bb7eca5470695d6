import { $ } from "../ui/dom.js";

/** The Show button of the unlock prompt's password field. */
export function initPasswordReveal(): void {
  const field = $<HTMLInputElement>("unlockPassword");
  const button = $("btnUnlockReveal");
  button.addEventListener("click", () => {
    field.type = field.type === "password" ? "text" : "password";
    button.title = button.ariaLabel = field.type === "text" ? "Hide password" : "Show password";
    field.focus();
  });
}
