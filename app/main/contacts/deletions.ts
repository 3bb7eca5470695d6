// What has become of deleted contacts. With another address, a contact is a new one to the other holders of a wallet,
// and the former one is deleted.
import type { ContactRecord, DeletedContact } from "../../contract/records/contacts.js";
import { findByKey, isSameContact } from "./book-edits.js";
import { contactKey } from "./contact-fields.js";
import type { ContactBook } from "./model.js";
import { isForeign } from "./sharing.js";

/**
 * Lists the deletions by other holders that the user hasn't decided about, the newest first. Those of the user's own
 * contacts come before the others, which another holder could add and delete by the hundred to hide one.
 */
export function listDeletions(book: ContactBook): DeletedContact[] {
  return Object.entries(book.earlier)
    .filter(([, contact]) => !isSaved(book, contact))
    .map(([key, contact]) => ({
      key,
      contact,
      // Another holder's clock can be ahead.
      deletedAt: Math.min(book.deletedKeys[key] ?? Infinity, Date.now()),
      replacement: findReplacement(book, key),
    }))
    .sort(
      (one, other) =>
        Number(isForeign(book, one.contact)) - Number(isForeign(book, other.contact)) ||
        other.deletedAt - one.deletedAt,
    );
}

/** Whether the book has the contact, perhaps with the address that its alias stands for. */
export function isSaved(book: ContactBook, contact: ContactRecord): boolean {
  if (contact.address) return findByKey(book, contactKey(contact)) !== undefined;
  return book.contacts.some((other) => isSameContact(other, contact));
}

/** Finds what has taken a deleted contact's place. That may have been replaced as well. */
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
