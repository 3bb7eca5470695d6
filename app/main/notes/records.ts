// Notes and contacts as the server stores them: under ids that only holders of the wallet can compute, and padded
// to one of two sizes, so that it learns neither what one says nor how long it is.
import { createCipheriv, createDecipheriv, createHmac, randomBytes } from "node:crypto";
import type { SharedContact } from "../contacts/model.js";
import { type ContactPayload, validateContactPayload } from "./contact-payload.js";
import { requireKeys } from "./keys.js";
import { type NotePayload, validateNotePayload } from "./note-payload.js";
import { proveNote } from "./note-proof.js";

export interface NotesRecord {
  recordId: string;
  /** In base64: the IV, the encrypted data and the authentication tag. */
  blob: string;
}

const CIPHER = "aes-256-gcm";
const IV_BYTES = 12;
const TAG_BYTES = 16;
const PAD_TIERS = [1024, 2016];
/** The server accepts no more. */
const MAX_BLOB_BYTES = 2048;

export function encryptNoteRecord(walletFile: string, given: NotePayload): NotesRecord {
  const note = validateNotePayload(given);
  if (!note) throw new Error("note payload is out of bounds");
  const proof = proveNote(walletFile, note);
  return encryptRecord(walletFile, `${note.txHash}|${note.deviceId}`, { ...note, proof });
}

export function encryptContactRecord(walletFile: string, given: SharedContact): NotesRecord {
  const contact = validateContactPayload({ kind: "contact", ...given });
  if (!contact) throw new Error("contact payload is out of bounds");
  return encryptRecord(walletFile, `contact|${contact.key}`, contact);
}

/** Null for anything that isn't a valid record of this wallet. */
export function decryptRecord(
  walletFile: string,
  blob: unknown,
): (NotePayload & { isProven: boolean }) | ContactPayload | null {
  try {
    const payload: unknown = JSON.parse(decrypt(requireKeys(walletFile).encKey, String(blob)));
    const contact = validateContactPayload(payload);
    if (contact) return contact;
    const note = validateNotePayload(payload);
    const { proof } = Object(payload) as { proof?: unknown };
    return note && { ...note, isProven: proof === proveNote(walletFile, note) };
  } catch {
    return null;
  }
}

/** The record's IV, which no other record has, nor another version of the same one. */
export const nameRecord = (blob: string) => blob.slice(0, (IV_BYTES / 3) * 4);

/** The same identity always gets the same id, so that a change replaces the earlier record. */
function encryptRecord(walletFile: string, identity: string, payload: object): NotesRecord {
  const { encKey } = requireKeys(walletFile);
  const recordId = createHmac("sha256", encKey).update(identity).digest("hex");
  const text = Buffer.from(JSON.stringify(payload));
  const size = PAD_TIERS.find((tier) => text.length <= tier);
  if (!size) throw new Error("payload too large");
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv(CIPHER, encKey, iv);
  const padding = Buffer.alloc(size - text.length);
  const parts = [iv, cipher.update(text), cipher.update(padding), cipher.final()];
  return { recordId, blob: Buffer.concat([...parts, cipher.getAuthTag()]).toString("base64") };
}

function decrypt(encKey: Uint8Array, blob: string): string {
  const bytes = Buffer.from(blob, "base64");
  if (bytes.length <= IV_BYTES + TAG_BYTES || bytes.length > MAX_BLOB_BYTES) {
    throw new Error("no record has this size");
  }
  const decipher = createDecipheriv(CIPHER, encKey, bytes.subarray(0, IV_BYTES), {
    authTagLength: TAG_BYTES,
  });
  decipher.setAuthTag(bytes.subarray(-TAG_BYTES));
  const padded = [decipher.update(bytes.subarray(IV_BYTES, -TAG_BYTES)), decipher.final()];
  return Buffer.concat(padded).toString().replace(/\0+$/, "");
}
