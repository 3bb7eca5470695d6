// The steps that changes to the contact book consist of. Each one queues what the other holders of the user's
// wallets need to follow it.
import { randomBytes } from "node:crypto";
import type { ContactFields, ContactRecord } from "../../contract/records/contacts.js";
import { getConfig } from "../config/config.js";
import { walletKeyHash } from "../wallets/wallet-path.js";
import type { ContactBook } from "./book-file.js";
import { contactKey } from "./contact-fields.js";

/** Describes a change that was made elsewhere. */
interface ChangeOrigin {
  stamp: number;
  /** The wallet whose other holders already know the change. */
  wallet?: string;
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
  origin?: ChangeOrigin,
): ContactRecord {
  const key = contactKey(fields);
  const stamp = origin?.stamp ?? stampAfter(book.deletedKeys[key]);
  const id = `c_${randomBytes(ID_BYTES).toString("hex")}`;
  const contact: ContactRecord = { id, ...fields, createdAt: stamp, updatedAt: stamp };
  if (origin) contact.changedByOthersAt = Date.now();
  book.contacts.push(contact);
  indexOf(book).set(key, contact);
  delete book.deletedKeys[key];
  queueForWallets(book, key, stamp, origin?.wallet);
  return contact;
}

/** If this changes the contact's key, the other holders have to delete the former one. */
export function rewriteContact(
  book: ContactBook,
  contact: ContactRecord,
  fields: ContactFields,
  origin?: ChangeOrigin,
): void {
  const formerKey = contactKey(contact);
  const key = contactKey(fields);
  const stamp = origin?.stamp ?? stampAfter(contact.updatedAt, book.deletedKeys[key]);
  const changedByOthersAt = origin
    ? dateForeignChange(contact, fields)
    : dateAfterOwnChange(contact, fields);
  Object.assign(contact, fields, { updatedAt: stamp, changedByOthersAt });
  indexOf(book).delete(formerKey);
  indexOf(book).set(key, contact);
  if (key !== formerKey) deleteContact(book, formerKey, { stamp });
  delete book.deletedKeys[key];
  queueForWallets(book, key, stamp, origin?.wallet);
}

/** The key may belong to a contact that this book never had. */
export function deleteContact(book: ContactBook, key: string, origin?: ChangeOrigin): void {
  const contact = findByKey(book, key);
  const stamp = origin?.stamp ?? stampAfter(contact?.updatedAt);
  if (contact) {
    book.contacts = book.contacts.filter((other) => other !== contact);
    indexOf(book).delete(key);
  }
  book.deletedKeys[key] = stamp;
  queueForWallets(book, key, stamp, origin?.wallet);
}

export function findByKey(book: ContactBook, key: string): ContactRecord | undefined {
  return indexOf(book).get(key);
}

export function queueForWallet(
  book: ContactBook,
  wallet: string,
  key: string,
  stamp: number,
): void {
  (book.sync[wallet] ??= { dirty: {} }).dirty[key] = stamp;
}

function indexOf(book: ContactBook): Map<string, ContactRecord> {
  const known = contactsByKey.get(book);
  if (known) return known;
  const index = new Map(book.contacts.map((contact) => [contactKey(contact), contact]));
  contactsByKey.set(book, index);
  return index;
}

/** A known address under a new name misleads as much as a new address under a known name. */
function dateForeignChange(contact: ContactRecord, { name, address }: ContactFields) {
  const isSame = contact.name === name && contact.address === address;
  return isSame ? contact.changedByOthersAt : Date.now();
}

/** A new name, or the alias found for an address, doesn't mean that the user checked the recipient. */
function dateAfterOwnChange(contact: ContactRecord, { address, alias }: ContactFields) {
  const isSameRecipient =
    (address && address === contact.address) || (alias && alias === contact.alias);
  return isSameRecipient ? contact.changedByOthersAt : undefined;
}

function queueForWallets(book: ContactBook, key: string, stamp: number, except?: string): void {
  for (const [walletFile, { enabled, contactsSync }] of Object.entries(getConfig().notesSync)) {
    const wallet = walletKeyHash(walletFile);
    if (enabled && contactsSync && wallet !== except) queueForWallet(book, wallet, key, stamp);
  }
}

/** Later than all earlier stamps, even if the clock was set back. */
function stampAfter(...earlier: (number | undefined)[]): number {
  return Math.max(Date.now(), ...earlier.map((stamp = 0) => stamp + 1));
}
