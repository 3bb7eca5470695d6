import { $ } from "../ui/dom.js";
import { FormProblem } from "./form-problem.js";

/** The recipient as it stands in the Send form. Throws the reason why a payment code there was refused. */
export function readRecipient(): string {
  const refusal = $("sendAddressError");
  if (!refusal.hidden) throw new FormProblem(refusal.textContent, "sendAddress");
  return $<HTMLInputElement>("sendAddress").value.trim();
}
