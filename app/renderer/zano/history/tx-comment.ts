// The message that travels with a Zano payment. The wallet encrypts it; the recipient and everyone who
// holds the sender's seed can read it. A received message is written by a stranger: it is shown as
// text, without the characters that could disguise it.
import { MAX_NOTE_LENGTH } from "../../../contract/limits.js";
import { PRIVATE_NOTE_HINT } from "../../lib/notes/tx-notes.js";

/** In UTF-16 units. */
const MAX_INCOMING = 1000;
const MAX_INCOMING_LINES = 20;

/** Control characters, halves of characters, and those that are invisible or change the direction of text. */
const UNSAFE = /(?![\t\n])[\p{Cc}\p{Cs}]|[\u202A-\u202E\u2066-\u2069\uFEFF]/gu;
const LINE_BREAK = /\r\n?|[\u2028\u2029]/g;
/** Real text hardly ever contains it. */
const UNDECODABLE = "\uFFFD";

const graphemes = new Intl.Segmenter();

const squash = (text: string) => text.replace(/\s+/g, " ").trim();

/** The part of the typed note that travels with the payment. */
export function outgoingComment(note: string, toRecipient: boolean): string {
  return toRecipient ? cut(note.trim(), MAX_NOTE_LENGTH).trim() : "";
}

/** A message is encrypted for one recipient, and unreadable for the payment's others. */
export function isUnreadableComment(raw: unknown): boolean {
  return typeof raw === "string" && raw.includes(UNDECODABLE);
}

/** Returns a received message in a form that is safe to show, or "". */
export function cleanIncomingComment(raw: unknown): string {
  if (typeof raw !== "string" || isUnreadableComment(raw)) return "";
  return cleanForeignText(raw, MAX_INCOMING, MAX_INCOMING_LINES);
}

/** Returns someone else's text in a form that is safe to show. */
export function cleanForeignText(raw: string, maxLength: number, maxLines: number): string {
  const lines = raw
    .replace(LINE_BREAK, "\n")
    .replace(UNSAFE, "")
    .split("\n")
    .map(squash)
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim()
    .split("\n");
  const text = lines.slice(0, maxLines).join("\n");
  if (lines.length <= maxLines && text.length <= maxLength) return text;
  return `${cut(text, maxLength - 1).trimEnd()}…`;
}

/** Whether the message repeats the wallet's own note. */
export function messageMatchesNote(message: string, note: string): boolean {
  const text = squash(message);
  return text !== "" && text === squash(note);
}

/** Tells who can read a payment's note. With `seedSync`, everyone who holds the seed can. */
export function sendNoteHint({ toRecipient = false, seedSync = false } = {}): string {
  if (toRecipient) {
    const readers = seedSync
      ? "The recipient and everyone holding this wallet's seed"
      : "Only you and the recipient";
    return `Also sent with the payment, encrypted. ${readers} can read it, and it can't be changed after sending.`;
  }
  return seedSync
    ? "End-to-end encrypted and shared with anyone holding this wallet's seed — never sent on-chain."
    : PRIVATE_NOTE_HINT;
}

/** Never splits what the reader sees as one character. */
function cut(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  return text.slice(0, graphemes.segment(text).containing(maxLength)!.index);
}
