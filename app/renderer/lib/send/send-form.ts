// A payment that is being typed belongs to the session in which it is typed. Without this the next
// wallet would open with the last one's recipient and amount, one press away from paying them.
import { createLogger } from "../logger.js";
import { $, setText } from "../ui/dom.js";

export interface SendFormOptions {
  /** Registers a listener for every beginning and end of the page's session. */
  onSessionChange: (listener: () => void) => void;
  /** The ids of the inputs that hold what was typed. */
  fields: readonly string[];
  /** Puts back what else the page keeps of the payment. Look-ups on their way must come too late. */
  forget: () => void;
  /** Closes the confirmation made from the form, and drops its payment. */
  dropConfirmation: () => void;
  /** Paints what the page computes from the form. */
  repaint: () => void;
}

const log = createLogger("send");

export function createSendForm({
  onSessionChange,
  fields,
  forget,
  dropConfirmation,
  repaint,
}: SendFormOptions) {
  let emptied = 0;

  function empty(): void {
    emptied += 1;
    for (const step of [dropConfirmation, () => clear(fields), forget, repaint]) {
      try {
        step();
      } catch (error) {
        log.warn("emptying the Send form:", error instanceof Error ? error.message : error);
      }
    }
  }

  /** Call it before a wait: what it answers tells whether somebody still types the same payment. */
  function typed(): () => boolean {
    const before = emptied;
    return () => emptied === before;
  }

  onSessionChange(empty);
  return { empty, typed };
}

function clear(fields: readonly string[]): void {
  for (const id of fields) {
    const field = $<HTMLInputElement>(id);
    field.value = "";
  }
  setText($("sendLog"), "");
  $("sendAddressError").hidden = true;
}
