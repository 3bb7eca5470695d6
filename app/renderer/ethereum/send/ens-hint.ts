// Shows below the recipient field which address a typed ENS name stands for. The payment doesn't wait for
// this: it looks the name up again.
import { $, setText } from "../../lib/ui/dom.js";
import { describeEnsFailure } from "./payment.js";

/** Waits until the user has finished typing the name. */
const TYPING_PAUSE_MS = 500;

let timer: ReturnType<typeof setTimeout> | undefined;
/** Only the latest lookup's answer is shown. */
let lookups = 0;

/** Called with every change of the field, including when the page clears it. */
export function scheduleEnsHint(): void {
  clearTimeout(timer);
  const lookup = ++lookups;
  const name = $<HTMLInputElement>("sendAddress").value.trim();
  if (!/\.eth$/i.test(name)) return setEnsHint("");
  setEnsHint("Resolving ENS name…");
  const show = (text: string, isError = false) => {
    if (lookup === lookups) setEnsHint(text, isError);
  };
  timer = setTimeout(() => {
    eth.resolveEns(name).then(
      (found) => show(`${found.name} → ${found.address}`),
      (error: unknown) => show(describeEnsFailure(error), true),
    );
  }, TYPING_PAUSE_MS);
}

function setEnsHint(text: string, isError = false): void {
  const hint = $("sendEnsHint");
  setText(hint, text);
  hint.hidden = !text;
  hint.classList.toggle("error", isError);
}
