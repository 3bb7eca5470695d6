// A contact as it is encrypted. All holders of a wallet share one record of it.
import { readContactFields } from "../contacts/contact-fields.js";
import type { SharedContact } from "../contacts/model.js";
import { isHex, isStamp } from "./note-payload.js";

export interface ContactPayload extends SharedContact {
  /** Notes have none, so versions that know only notes leave contacts alone. */
  kind: "contact";
}

/** The contact in its normalized form, or null for anything else. */
export function validateContactPayload(value: unknown): ContactPayload | null {
  const given = Object(value) as Record<keyof ContactPayload, unknown>;
  const { kind, key, updatedAt } = given;
  if (kind !== "contact" || !isHex(key, 64) || !isStamp(updatedAt)) return null;
  const deleted = given.deleted === true;
  const fields = deleted ? { name: "", address: "", alias: "" } : readContactFields(given);
  if (!fields) return null;
  const { replacedBy } = given;
  const isReplacementKnown = deleted && (replacedBy === "" || isHex(replacedBy, 64));
  return {
    kind,
    key: key.toLowerCase(),
    ...fields,
    updatedAt: Number(updatedAt),
    deleted,
    ...(isReplacementKnown && { replacedBy: replacedBy.toLowerCase() }),
  };
}
