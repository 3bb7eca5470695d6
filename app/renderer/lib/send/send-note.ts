// The words that stay under the Send form for a payment that nobody has confirmed taking. They stop being
// true as soon as the wallet reports it in another standing.
import { $, setText } from "../ui/dom.js";

interface SendNote {
  txId: string;
  /** As the wallet's records call it. */
  standing: string;
  text: string;
}

let note: SendNote | null = null;

export function keepSendNote(kept: SendNote): void {
  note = kept;
  $("sendLog").classList.remove("error");
  setText($("sendLog"), kept.text);
}

/** Something else may have been written in their place. */
export function isSendNoteShown(): boolean {
  return note !== null && $("sendLog").textContent === note.text;
}

/** For every report of the payments on their way. */
export function clearStaleSendNote(findStanding: (txId: string) => string | undefined): void {
  if (!note || findStanding(note.txId) === note.standing) return;
  if (isSendNoteShown()) setText($("sendLog"), "");
  note = null;
}
