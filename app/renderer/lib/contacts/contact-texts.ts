// The texts that describe a contact.
import { shortenAddress } from "../addresses/shorten-address.js";
import type { Contact, ContactStore } from "./contact-store.js";

export function titleOf(contact: Contact): string {
  return contact.name || shortRecipientOf(contact);
}

/** The line below the title: the alias or address that a name stands for, or the address behind an alias. */
export function explainTitle(contact: Contact): string {
  const shortAddress = shortenAddress(contact.address);
  return (!contact.name && shortAddress) || shortRecipientOf(contact);
}

export function describeNamesake(contact: Contact): string {
  const address = shortenAddress(contact.address) || recipientOf(contact);
  return `${contact.name} is saved with ${address}. To replace that address, edit the contact. For somebody else, choose another name.`;
}

/** Says who else sees a contact that is added now, or "" for nobody. */
export function describeReaders({ isShared }: Pick<ContactStore, "isShared">): string {
  return isShared?.()
    ? "Everyone who shares notes with you in any of your Zano wallets will see this contact."
    : "";
}

/**
 * The text that is typed to pay the contact. An alias is looked up each time, since its owner may
 * point it at another address.
 */
export function recipientOf({ address, alias }: Pick<Contact, "address" | "alias">): string {
  return alias ? `@${alias}` : address;
}

export function initialOf({ name, address, alias }: Contact): string {
  // Takes a whole character, since an emoji is two units of a string.
  const [initial = "?"] = name.trim() || alias || address.replace(/^0x(?=.)/i, "");
  return initial.toUpperCase();
}

function shortRecipientOf({ address, alias }: Contact): string {
  return alias ? recipientOf({ address, alias }) : shortenAddress(address);
}
