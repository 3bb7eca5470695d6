// A note as it is encrypted.
import { MAX_AUTHOR_LENGTH, MAX_NOTE_LENGTH } from "../../contract/limits.js";
import type { SharedNote } from "../../contract/records/notes.js";

export type NotePayload = Omit<SharedNote, "seq" | "isProven">;

/**
 * The note in its normalized form, or null for anything else. Incoming notes can come from anyone who
 * holds the wallet, written with any program.
 */
export function validateNotePayload(value: unknown): NotePayload | null {
  const { txHash, author, deviceId, note, updatedAt, deleted } = Object(value) as Record<
    keyof NotePayload,
    unknown
  >;
  if (!isHex(txHash, 64) || !isHex(deviceId, 16)) return null;
  if (!isText(author, MAX_AUTHOR_LENGTH) || !isText(note, MAX_NOTE_LENGTH)) return null;
  if (!isStamp(updatedAt)) return null;
  return {
    txHash: txHash.toLowerCase(),
    author,
    deviceId: deviceId.toLowerCase(),
    note: deleted === true ? "" : note,
    updatedAt: Number(updatedAt),
    deleted: deleted === true,
  };
}

export function isHex(value: unknown, digits: number): value is string {
  return typeof value === "string" && value.length === digits && /^[0-9a-f]+$/i.test(value);
}

function isText(value: unknown, maxChars: number): value is string {
  return typeof value === "string" && value.length <= maxChars;
}

export function isStamp(value: unknown): boolean {
  return Number.isFinite(Number(value)) && Number(value) > 0;
}
