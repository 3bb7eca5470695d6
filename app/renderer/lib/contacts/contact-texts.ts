// The texts that describe a contact.
import type { Contact } from "./contact-store.js";

const SHORTEST_CUT = 16;
const END_CHARS = 8;

export function shortenAddress(address: string): string {
  if (address.length <= SHORTEST_CUT) return address;
  return `${address.slice(0, END_CHARS)}…${address.slice(-END_CHARS)}`;
}

export function titleOf(contact: Contact): string {
  return contact.name || shortRecipientOf(contact);
}

/** The line below the title: the alias or address that a name stands for, or the address behind an alias. */
export function explainTitle(contact: Contact): string {
  const shortAddress = shortenAddress(contact.address);
  return (!contact.name && shortAddress) || shortRecipientOf(contact);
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
