// The steps that changes to the contact book consist of. What another holder of a wallet has changed stays recoverable,
// and isn't passed on.
import { randomBytes } from "node:crypto";
import type { ContactFields, ContactRecord } from "../../contract/records/contacts.js";
import { contactKey } from "./contact-fields.js";
import type { ContactBook, SharedContact } from "./model.js";
import { shareOwnChange } from "./sharing.js";

/** Describes a change that another holder of a wallet has made. */
export interface ForeignChange {
  stamp: number;
  wallet: string;
}

const ID_BYTES = 8;

/** The contacts of a book by key, cached since merges and imports look up one for each that they get. */
const contactsByKey = new WeakMap<ContactBook, Map<string, ContactRecord>>();

/** Whether they are the same contact, so that the book can't hold both. */
export function isSameContact(contact: ContactRecord, { address, alias }: ContactFields): boolean {
  return address ? contact.address === address : contact.alias === alias;
}

export function insertContact(
  book: ContactBook,
  fields: Omit<ContactRecord, "id" | "createdAt" | "updatedAt">,
  foreign?: ForeignChange,
): ContactRecord {
  const key = contactKey(fields);
  const stamp = foreign?.stamp ?? stampAfter(book.deletedKeys[key]);
  const id = `c_${randomBytes(ID_BYTES).toString("hex")}`;
  const contact: ContactRecord = { id, ...fields, createdAt: stamp, updatedAt: stamp };
  if (foreign) contact.changedByOthersAt = dateForeignChange(book.earlier[key]?.contact, fields);
  else delete book.origins[key];
  book.contacts.push(contact);
  place(book, contact, foreign);
  return contact;
}

/** Brings back a contact that another holder has deleted. */
export function restoreContact(book: ContactBook, key: string): void {
  const contact = { ...book.earlier[key]!.contact, updatedAt: stampAfter(book.deletedKeys[key]) };
  book.contacts.push(contact);
  place(book, contact);
}

/** If this changes the contact's key, the other holders have to delete the former one. */
export function rewriteContact(
  book: ContactBook,
  contact: ContactRecord,
  fields: ContactFields,
  foreign?: ForeignChange,
): void {
  const formerKey = contactKey(contact);
  const key = contactKey(fields);
  const stamp = foreign?.stamp ?? stampAfter(contact.updatedAt, book.deletedKeys[key]);
  const changedByOthersAt = foreign
    ? dateForeignChange(contact, fields)
    : dateAfterOwnChange(contact, fields);
  if (foreign && contact.name !== fields.name) {
    book.earlier[formerKey] ??= { contact: { ...contact }, isMissing: false };
  }
  Object.assign(contact, fields, { updatedAt: stamp, changedByOthersAt });
  if (key !== formerKey) {
    indexOf(book).delete(formerKey);
    bury(book, formerKey, stamp, key, foreign);
    // With another recipient, the contact becomes the user's own.
    const isOwn = changedByOthersAt === undefined;
    if (!foreign) book.origins[key] = isOwn ? {} : { ...book.origins[formerKey] };
  }
  place(book, contact, foreign);
}

/** The key may belong to a contact that this book never had. */
export function deleteContact(
  book: ContactBook,
  key: string,
  foreign?: ForeignChange & Pick<SharedContact, "replacedBy">,
): void {
  const contact = findByKey(book, key);
  if (contact) {
    book.contacts = book.contacts.filter((other) => other !== contact);
    indexOf(book).delete(key);
    book.earlier[key] = {
      contact: book.earlier[key]?.contact ?? contact,
      isMissing: !foreign?.replacedBy,
    };
  }
  const replacement = foreign ? foreign.replacedBy : "";
  bury(book, key, foreign?.stamp ?? stampAfter(contact?.updatedAt), replacement, foreign);
}

export function findByKey(book: ContactBook, key: string): ContactRecord | undefined {
  return indexOf(book).get(key);
}

function place(book: ContactBook, contact: ContactRecord, foreign?: ForeignChange): void {
  const key = contactKey(contact);
  indexOf(book).set(key, contact);
  delete book.deletedKeys[key];
  delete book.replacements[key];
  if (book.earlier[key]) book.earlier[key].isMissing = false;
  settle(book, key, contact.updatedAt, foreign);
}

function bury(
  book: ContactBook,
  key: string,
  stamp: number,
  replacement: string | undefined,
  foreign?: ForeignChange,
): void {
  book.deletedKeys[key] = stamp;
  if (replacement === undefined) delete book.replacements[key];
  else book.replacements[key] = replacement;
  settle(book, key, stamp, foreign);
}

/** Only the user's own changes are final, and go to the other holders. */
function settle(book: ContactBook, key: string, stamp: number, foreign?: ForeignChange): void {
  if (foreign) {
    (book.origins[key] ??= {}).changedIn = foreign.wallet;
    return;
  }
  delete book.earlier[key];
  shareOwnChange(book, key, stamp);
}

function indexOf(book: ContactBook): Map<string, ContactRecord> {
  const known = contactsByKey.get(book);
  if (known) return known;
  const index = new Map(book.contacts.map((contact) => [contactKey(contact), contact]));
  contactsByKey.set(book, index);
  return index;
}

/** A known address under a new name misleads as much as a new address under a known name. */
function dateForeignChange(
  contact: (ContactFields & Pick<ContactRecord, "changedByOthersAt">) | undefined,
  { name, address }: ContactFields,
) {
  const isSame = contact?.name === name && contact.address === address;
  return isSame ? contact.changedByOthersAt : Date.now();
}

/** A new name, or the alias found for an address, doesn't mean that the user checked the recipient. */
function dateAfterOwnChange(contact: ContactRecord, { address, alias }: ContactFields) {
  const isSameRecipient =
    (address && address === contact.address) || (alias && alias === contact.alias);
  return isSameRecipient ? contact.changedByOthersAt : undefined;
}

/** Later than all earlier stamps, even if the clock was set back, or another computer's is ahead. */
function stampAfter(...earlier: (number | undefined)[]): number {
  return Math.max(Date.now(), ...earlier.map((stamp = 0) => stamp + 1));
}
