// What happens to a payment's note. A payment code may ask for one, so that its recipient can tell whose payment
// it is.
import { MAX_NOTE_LENGTH } from "../../../contract/limits.js";
import type { ParsedPaymentRequest, PaymentReading } from "../../lib/payment-request/index.js";
import { $, setText } from "../../lib/ui/dom.js";
import { cleanForeignText, sendNoteHint } from "../history/tx-comment.js";
import { isSharing } from "../notes/status.js";
import type { SendPlan } from "./plan.js";

interface RequestedNote {
  /** The recipient that the code names. */
  recipient: string;
  text: string;
  /** Whether the form's recipient is that one. */
  isMeant: boolean;
}

const TOO_LONG_TEXT = `The comment in this code is longer than ${MAX_NOTE_LENGTH} characters, so it can't be sent with the payment. Ask the recipient for a new code.`;
const PAYMENT_ID = /^[0-9a-f]{16}$/i;
const INTEGRATED_ADDRESS = /^(a|gw)?iZ/;

let requested: RequestedNote | null = null;

const getInput = (id: string) => $<HTMLInputElement>(id);

/** Shows who will be able to read the note. */
export function paintSendNoteHint(): void {
  const toRecipient = getInput("sendNoteToRecipient").checked;
  setText($("sendNoteHint"), sendNoteHint({ toRecipient, seedSync: isSharing() }));
}

export function readRequestedNote({ address, memo }: ParsedPaymentRequest): PaymentReading {
  // The field holds a single line.
  const text = cleanForeignText((memo ?? "").replace(/\s+/g, " "), Infinity, 1);
  if (text.length > MAX_NOTE_LENGTH) return { error: TOO_LONG_TEXT };
  const fill = () => {
    if (requested?.isMeant) removeRequestedNote(requested);
    requested = text ? { recipient: address, text, isMeant: true } : null;
    if (text) writeNote(text, true);
  };
  return { fill };
}

/** Call this when the recipient has changed: nobody else may get the note that a code asked for. */
export function followRecipient(): void {
  if (!requested) return;
  const isMeant = getInput("sendAddress").value === requested.recipient;
  if (isMeant === requested.isMeant) return;
  requested.isMeant = isMeant;
  if (!isMeant) removeRequestedNote(requested);
  else if (!getInput("sendNote").value) writeNote(requested.text, true);
}

/** A note only goes to the recipient if the user or the payment code asks for that, separately for each payment. */
export function resetNote(): void {
  writeNote("", false);
  requested = null;
}

/** Returns a warning for the confirmation, or "". */
export function paymentIdWarning({ note, toRaw }: SendPlan): string {
  const isOwn = note !== requested?.text;
  if (!isOwn || !PAYMENT_ID.test(note.trim()) || INTEGRATED_ADDRESS.test(toRaw)) return "";
  return "Your note looks like a payment ID. The recipient can't find your payment by a note: ask them for an integrated address (iZ…), which contains the payment ID.";
}

/** Keeps a text that the user has changed, but no longer sends it. */
function removeRequestedNote({ text }: RequestedNote): void {
  const { value } = getInput("sendNote");
  writeNote(value === text ? "" : value, false);
}

function writeNote(text: string, toRecipient: boolean): void {
  getInput("sendNote").value = text;
  getInput("sendNoteToRecipient").checked = toRecipient;
  paintSendNoteHint();
}
