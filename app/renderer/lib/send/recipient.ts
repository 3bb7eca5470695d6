import { $ } from "../ui/dom.js";
import { FormProblem } from "./form-problem.js";

/** Returns the recipient from the Send form. Throws the reason if a payment code was refused there. */
export function readRecipient(): string {
  const refusal = $("sendAddressError");
  if (!refusal.hidden) throw new FormProblem(refusal.textContent, "sendAddress");
  return $<HTMLInputElement>("sendAddress").value.trim();
}
