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
  fields: ContactFields,
  foreign?: ForeignChange,
): ContactRecord {
  const key = contactKey(fields);
  const stamp = foreign?.stamp ?? stampAfter(book.deletedKeys[key]);
  const id = `c_${randomBytes(ID_BYTES).toString("hex")}`;
  const contact: ContactRecord = { id, ...fields, createdAt: stamp, updatedAt: stamp };
  if (!foreign) delete book.origins[key];
  book.contacts.push(contact);
  place(book, contact, foreign);
  return contact;
}

/** Brings back a contact that another holder has deleted. */
export function restoreContact(book: ContactBook, key: string): void {
  const contact = { ...book.earlier[key]!, updatedAt: stampAfter(book.deletedKeys[key]) };
  book.contacts.push(contact);
  place(book, contact);
}

/** Makes another holder's deletion the user's own, which their other wallets' holders get, too. */
export function confirmDeletion(book: ContactBook, key: string): void {
  bury(book, key, book.deletedKeys[key]!, book.replacements[key]);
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
  const isCompletion =
    fields.alias !== "" && fields.alias === contact.alias && !(fields.address && contact.address);
  if (foreign) keepEarlier(book, formerKey, contact);
  Object.assign(contact, fields, { updatedAt: stamp });
  if (key !== formerKey) {
    indexOf(book).delete(formerKey);
    bury(book, formerKey, stamp, key, foreign);
    // With the address found for its alias, another holder's contact doesn't become the user's own.
    if (!foreign) book.origins[key] = isCompletion ? { ...book.origins[formerKey] } : {};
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
    if (foreign) keepEarlier(book, key, contact);
  }
  const replacement = foreign ? foreign.replacedBy : "";
  bury(book, key, foreign?.stamp ?? stampAfter(contact?.updatedAt), replacement, foreign);
}

/** Called when the user has written a contact that another holder may have written before. */
export function claimContact(book: ContactBook, key: string): void {
  const origin = findByKey(book, key) && book.origins[key];
  delete origin?.wallets;
  delete origin?.isGivenUp;
}

export function findByKey(book: ContactBook, key: string): ContactRecord | undefined {
  return indexOf(book).get(key);
}

function keepEarlier(book: ContactBook, key: string, contact: ContactRecord): void {
  if (!book.origins[key]?.isGivenUp) book.earlier[key] ??= { ...contact };
}

function place(book: ContactBook, contact: ContactRecord, foreign?: ForeignChange): void {
  const key = contactKey(contact);
  indexOf(book).set(key, contact);
  delete book.deletedKeys[key];
  delete book.replacements[key];
  if (!foreign) delete book.origins[key]?.isGivenUp;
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
  if (!foreign) (book.origins[key] ??= {}).isGivenUp = true;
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

/** Later than all earlier stamps, even if the clock was set back, or another computer's is ahead. */
function stampAfter(...earlier: (number | undefined)[]): number {
  return Math.max(Date.now(), ...earlier.map((stamp = 0) => stamp + 1));
}
