// The words that stay under the Send form for a payment that no server has confirmed taking. They stop being
// true as soon as the wallet reports it in another standing.
import type { PendingSendView, SendResult } from "../../../bridge/records/bitcoin.js";
import { $, setText } from "../../lib/ui/dom.js";
import type { SendResultWords } from "../history/pending-send.js";

interface SendNote {
  txid: string;
  standing: PendingSendView["status"];
  text: string;
}

let note: SendNote | null = null;

/** Nothing stays of a payment that a server has taken. */
export function keepSendNote({ txid, stopped }: SendResult, words: SendResultWords): void {
  if (!words.keepLog) return;
  note = { txid, standing: stopped ? "stopped" : "unconfirmed", text: words.log };
  $("sendLog").classList.remove("error");
  setText($("sendLog"), note.text);
}

/** Something else may have been written in their place. */
export function isSendNoteShown(): boolean {
  return note !== null && $("sendLog").textContent === note.text;
}

/** For every report of the payments on their way. */
export function clearStaleSendNote(payments: PendingSendView[]): void {
  if (!note) return;
  const { txid, standing } = note;
  if (payments.some((payment) => payment.txid === txid && payment.status === standing)) return;
  if (isSendNoteShown()) setText($("sendLog"), "");
  note = null;
}
