// The contact book of the Zano wallets, and the queue of changes that a wallet's other holders have yet
// to get.
import { compareNames } from "../../contract/compare-names.js";
import { MAX_RECORDS_PER_PUSH } from "../../contract/limits.js";
import type {
  ContactFields,
  ContactRecord,
  DeletedContact,
  ListedContact,
} from "../../contract/records/contacts.js";
import {
  confirmDeletion,
  deleteContact,
  findByKey,
  insertContact,
  isSameContact,
  restoreContact,
  rewriteContact,
} from "./book-edits.js";
import { changeBook, readBook } from "./book-file.js";
import { contactKey, normalizeContact } from "./contact-fields.js";
import { isSaved, listDeletions } from "./deletions.js";
import { mergeContact } from "./merge.js";
import type { ContactBook, SharedContact } from "./model.js";
import { isForeign, isMeantFor, queueForWallet } from "./sharing.js";

/** Sorted by name, with unnamed contacts last. */
export function listContacts(): ListedContact[] {
  const book = readBook();
  const sortText = ({ name, address, alias }: ContactRecord) => name || address || alias;
  return book.contacts
    .toSorted((a, b) => Number(!a.name) - Number(!b.name) || compareNames(sortText(a), sortText(b)))
    .map((contact) => ({ ...contact, isForeign: isForeign(book, contact) }));
}

export const listDeletedContacts = (): DeletedContact[] => listDeletions(readBook());

/** Like every change, throws with a message for the user if it fails, and then nothing has changed. */
export function addContact(input: Partial<ContactFields>): ContactRecord {
  const fields = normalizeContact(input);
  return changeBook((book) => {
    if (book.contacts.some((contact) => isSameContact(contact, fields))) {
      throw new Error("That contact is already saved.");
    }
    return insertContact(book, fields);
  });
}

export function updateContact(id: string, patch: Partial<ContactFields>): ContactRecord {
  return changeBook((book) => {
    const contact = book.contacts.find((other) => other.id === id);
    if (!contact) throw new Error("Contact not found.");
    const fields = normalizeContact({ ...contact, ...patch });
    if (book.contacts.some((other) => other !== contact && isSameContact(other, fields))) {
      throw new Error("Another contact already uses that address.");
    }
    rewriteContact(book, contact, fields);
    return contact;
  });
}

export function removeContact(id: string): { ok: boolean } {
  return changeBook((book) => {
    const contact = book.contacts.find((other) => other.id === id);
    if (contact) deleteContact(book, contactKey(contact));
    return { ok: contact !== undefined };
  });
}

/** Settles for contacts that another holder has deleted whether they come back or stay deleted. */
export function settleDeletions(keys: string[], isWanted: boolean): void {
  changeBook((book) => {
    for (const key of keys) {
      const contact = book.earlier[key];
      if (!contact || isSaved(book, contact)) continue;
      if (isWanted) restoreContact(book, key);
      else confirmDeletion(book, key);
    }
  });
}

/** The next contacts to send to the wallet's other holders, as they are now. */
export function takeDirtyBatch(wallet: string): SharedContact[] {
  return changeBook((book) => {
    const { dirty = {} } = book.sync[wallet] ?? {};
    const batch: SharedContact[] = [];
    for (const key of Object.keys(dirty)) {
      if (batch.length >= MAX_RECORDS_PER_PUSH) break;
      const shared = isMeantFor(book, key, wallet) && readShared(book, key);
      if (shared) batch.push(shared);
      else delete dirty[key];
    }
    return batch;
  });
}

/** Takes a sent batch off the queue. What has changed since the batch was taken stays queued. */
export function ackDirtyBatch(wallet: string, pushed: SharedContact[]): void {
  changeBook((book) => {
    const { dirty = {} } = book.sync[wallet] ?? {};
    for (const { key, updatedAt } of pushed) {
      if ((dirty[key] ?? Infinity) <= updatedAt) delete dirty[key];
    }
  });
}

export function dirtyCount(wallet: string): number {
  return Object.keys(readBook().sync[wallet]?.dirty ?? {}).length;
}

/** Queues the book for a wallet that starts to share it. Returns how much that is. */
export function seedAllDirty(wallet: string): number {
  return changeBook((book) => {
    const stamps = [
      ...book.contacts.map((contact) => [contactKey(contact), contact.updatedAt] as const),
      ...Object.entries(book.deletedKeys),
    ].filter(([key]) => isMeantFor(book, key, wallet));
    for (const [key, stamp] of stamps) queueForWallet(book, wallet, key, stamp);
    return stamps.length;
  });
}

export function clearWalletSync(wallet: string): void {
  changeBook((book) => void delete book.sync[wallet]);
}

/** Merges what the wallet's other holders have sent. Returns how many contacts changed. */
export function applyRemoteContacts(contacts: SharedContact[], wallet: string): number {
  return changeBook((book) => {
    return contacts.filter((contact) => mergeContact(book, contact, wallet)).length;
  });
}

function readShared(book: ContactBook, key: string): SharedContact | null {
  const contact = findByKey(book, key);
  if (contact) {
    const { name, address, alias, updatedAt } = contact;
    return { key, name, address, alias, updatedAt, deleted: false };
  }
  const updatedAt = book.deletedKeys[key];
  if (!updatedAt) return null;
  const replacedBy = book.replacements[key];
  return { key, name: "", address: "", alias: "", updatedAt, deleted: true, replacedBy };
}
