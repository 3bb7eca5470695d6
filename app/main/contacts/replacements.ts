// Which contacts took the place of deleted ones. With another address, a contact is a new one to the other holders of a
// wallet, and the former one is deleted.
import type { ContactRecord } from "../../contract/records/contacts.js";
import { findByKey } from "./book-edits.js";
import { contactKey } from "./contact-fields.js";
import type { ContactBook } from "./model.js";

/**
 * Finds the replacements that older versions don't name. They give the deletion and the new contact the same time, which
 * the new contact keeps as that of its creation.
 */
export function linkReplacements(book: ContactBook): void {
  const earlier = Object.values(book.earlier).map(({ contact }) => contact);
  const keys = new Map(
    [...earlier, ...book.contacts].map((contact) => [contact.createdAt, contactKey(contact)]),
  );
  for (const [key, deletedAt] of Object.entries(book.deletedKeys)) {
    const replacement = keys.get(deletedAt);
    if (!replacement || book.replacements[key] !== undefined) continue;
    book.replacements[key] = replacement;
    if (book.earlier[key]) book.earlier[key].isMissing = false;
  }
}

/** Finds what has become of a deleted contact, whose replacement may have been replaced as well. */
export function findReplacement(book: ContactBook, key: string): ContactRecord | undefined {
  const seen = new Set<string>();
  let next = book.replacements[key];
  // Another holder could name replacements that lead back to each other.
  while (next && !seen.has(next)) {
    const contact = findByKey(book, next);
    if (contact) return contact;
    seen.add(next);
    next = book.replacements[next];
  }
  return undefined;
}
