// Clears the Send form when the session in which it was typed ends. Otherwise, the next wallet would
// open with the last one's recipient and amount, one click away from paying them.
import { createLogger } from "../logger.js";
import { $, setText } from "../ui/dom.js";

export interface SendFormOptions {
  /** Registers a listener that is called whenever the page's session begins or ends. */
  onSessionChange: (listener: () => void) => void;
  /** The ids of the fields that the user types into. */
  fields: readonly string[];
  /** Resets whatever else the page keeps about the payment. Pending look-ups must be dropped. */
  forget: () => void;
  /** Closes the confirmation that was opened from the form, and drops its payment. */
  dropConfirmation: () => void;
  /** Repaints everything that the page derives from the form. */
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

  /** Call before a wait. Returns a check of whether the form still holds the same payment. */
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
