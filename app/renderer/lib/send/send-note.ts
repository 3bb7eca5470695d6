// The text that stays under the Send form for a payment that wasn't confirmed as received. It is outdated
// as soon as the wallet reports another status for that payment.
import { $, setText } from "../ui/dom.js";
import { showSendResult } from "./send-status.js";

interface SendNote {
  txId: string;
  /** The payment's status in the wallet's records. */
  standing: string;
  text: string;
}

let note: SendNote | null = null;

export function keepSendNote(kept: SendNote): void {
  note = kept;
  showSendResult(kept.text);
}

/** Another message may have replaced the text. */
export function isSendNoteShown(): boolean {
  return note !== null && $("sendLog").textContent === note.text;
}

/** Called with every report of the payments under way. */
export function clearStaleSendNote(findStanding: (txId: string) => string | undefined): void {
  if (!note || findStanding(note.txId) === note.standing) return;
  if (isSendNoteShown()) setText($("sendLog"), "");
  note = null;
}
