// Which wallets' other holders get a contact. What came from the holders of one wallet stays among them, since those of
// another wallet may be strangers to them.
import type { ContactFields } from "../../contract/records/contacts.js";
import { listContactWallets } from "../notes/sharing-entry.js";
import { contactKey } from "./contact-fields.js";
import type { ContactBook } from "./model.js";

/** Whether the contact is only in the book because other holders of a wallet have written it. */
export function isForeign(book: ContactBook, contact: ContactFields): boolean {
  const { wallets, isGivenUp = false } = book.origins[contactKey(contact)] ?? {};
  return wallets !== undefined || isGivenUp;
}

/** Whether the wallet's other holders may get the contact, or its deletion, as it is now. */
export function isMeantFor(book: ContactBook, key: string, wallet: string): boolean {
  const { wallets, changedIn = wallet } = book.origins[key] ?? {};
  return changedIn === wallet && (!wallets || wallets.includes(wallet));
}

/** Queues a change that the user has made. */
export function shareOwnChange(book: ContactBook, key: string, stamp: number): void {
  delete book.origins[key]?.changedIn;
  for (const wallet of listContactWallets()) {
    if (isMeantFor(book, key, wallet)) queueForWallet(book, wallet, key, stamp);
  }
}

export function queueForWallet(
  book: ContactBook,
  wallet: string,
  key: string,
  stamp: number,
): void {
  (book.sync[wallet] ??= { dirty: {} }).dirty[key] = stamp;
}
