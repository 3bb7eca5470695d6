// Where the note of a payment goes.
import { $, setText } from "../../lib/ui/dom.js";
import { sendNoteHint } from "../history/tx-comment.js";
import { isSharing } from "../notes/status.js";

/** Says who will be able to read the note. */
export function paintSendNoteHint(): void {
  const toRecipient = $<HTMLInputElement>("sendNoteToRecipient").checked;
  setText($("sendNoteHint"), sendNoteHint({ toRecipient, seedSync: isSharing() }));
}

/** A note goes to the recipient only when the user asks for it, each time anew. */
export function keepNotePrivate(): void {
  const box = $<HTMLInputElement>("sendNoteToRecipient");
  box.checked = false;
  paintSendNoteHint();
}
