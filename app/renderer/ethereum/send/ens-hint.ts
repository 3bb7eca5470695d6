// Says below the recipient's field whom a typed ENS name stands for. It holds up nothing: the name is looked
// up again for the payment.
import { $, setText } from "../../lib/ui/dom.js";
import { describeEnsFailure } from "./payment.js";

/** So that a name is looked up once it is whole. */
const TYPING_PAUSE_MS = 500;

let timer: ReturnType<typeof setTimeout> | undefined;
/** Only the answer to the last one is shown. */
let lookups = 0;

/** For every change of the field, also when the page empties it. */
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
