import { $ } from "../ui/dom.js";
import { fillField } from "../ui/fill-field.js";
import { FormProblem } from "./form-problem.js";

/** Returns the recipient from the Send form. Throws the reason if a payment code was refused there. */
export function readRecipient(): string {
  const refusal = $("sendAddressError");
  if (!refusal.hidden) throw new FormProblem(refusal.textContent, "sendAddress");
  return $<HTMLInputElement>("sendAddress").value.trim();
}

/** Also removes what the page shows about the typed text. */
export function clearRecipient(): void {
  fillField($<HTMLInputElement>("sendAddress"), "");
}
