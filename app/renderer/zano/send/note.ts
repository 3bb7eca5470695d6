// What happens to a payment's note.
import { $, setText } from "../../lib/ui/dom.js";
import { sendNoteHint } from "../history/tx-comment.js";
import { isSharing } from "../notes/status.js";

/** Shows who will be able to read the note. */
export function paintSendNoteHint(): void {
  const toRecipient = $<HTMLInputElement>("sendNoteToRecipient").checked;
  setText($("sendNoteHint"), sendNoteHint({ toRecipient, seedSync: isSharing() }));
}

/** A note only goes to the recipient if the user asks for that, separately for each payment. */
export function keepNotePrivate(): void {
  const box = $<HTMLInputElement>("sendNoteToRecipient");
  box.checked = false;
  paintSendNoteHint();
}
