// What a contact may contain, whether it comes from the user, a file or another holder of a wallet.
import { createHash } from "node:crypto";
import { MAX_CONTACT_NAME_LENGTH } from "../../contract/limits.js";
import type { ContactFields } from "../../contract/records/contacts.js";
import {
  INTEGRATED_ZANO_ADDRESS_RE,
  isContactAddress,
  ZANO_ALIAS_RE,
} from "../../contract/zano-recipient.js";

/** Cached, since every change to the book needs the keys of all its contacts. */
const keysByIdentity = new Map<string, string>();

/** Returns the fields in the form in which they are saved. Throws with a message for the user. */
export function normalizeContact(input: unknown): ContactFields {
  const given = (input ?? {}) as Partial<Record<keyof ContactFields, unknown>>;
  const name = textOf(given.name).slice(0, MAX_CONTACT_NAME_LENGTH).trim();
  const address = textOf(given.address);
  // An alias stands for the address without its payment id, and a contact with an alias is paid
  // through that.
  const alias = INTEGRATED_ZANO_ADDRESS_RE.test(address)
    ? ""
    : textOf(given.alias).replace(/^@/, "").toLowerCase();
  if (address && !isContactAddress(address)) throw new Error("Invalid Zano address.");
  if (alias && !ZANO_ALIAS_RE.test(alias)) {
    throw new Error("Invalid alias (use a-z, 0-9, dots and hyphens, up to 25 characters).");
  }
  if (!address && !alias) throw new Error("A contact needs an address or an alias.");
  return { name, address, alias };
}

/** Null for anything that can't be a contact. */
export function readContactFields(input: unknown): ContactFields | null {
  try {
    return normalizeContact(input);
  } catch {
    return null;
  }
}

/** Identifies a contact to other holders of a wallet: by its address, or by its alias without one. */
export function contactKey({ address, alias }: Pick<ContactFields, "address" | "alias">): string {
  const identity = address ? `addr:${address}` : `alias:${alias.toLowerCase()}`;
  let key = keysByIdentity.get(identity);
  if (!key) {
    key = createHash("sha256").update(identity).digest("hex");
    keysByIdentity.set(identity, key);
  }
  return key;
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value.trim() : "";
}
