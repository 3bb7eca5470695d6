// Tells the notes that were sent from this profile from forged ones. Every holder of a wallet has the keys to its
// records, and can write some under any device's id.
import { createHmac, randomBytes } from "node:crypto";
import { applyConfig, getConfig } from "../config/config.js";
import { requireKeys } from "./keys.js";
import type { NotePayload } from "./note-payload.js";

/** Only this profile and its copies can make the proof. It holds for one version of one note of this wallet. */
export function proveNote(
  walletFile: string,
  { txHash, deviceId, note, updatedAt }: NotePayload,
): string {
  const { bucketId } = requireKeys(walletFile);
  const content = JSON.stringify([bucketId, txHash, deviceId, note, updatedAt]);
  return createHmac("sha256", ensureNotesSecret()).update(content).digest("hex");
}

/** Creates the secret if there is none. A backup from before the first note needs it too, or can't prove that note. */
export function ensureNotesSecret(): string {
  const known = getConfig().notesSecret;
  if (known) return known;
  const notesSecret = randomBytes(32).toString("hex");
  applyConfig({ notesSecret });
  return notesSecret;
}
