// The page's copy of the contact book. The main process keeps the book, because the holders of a wallet can
// share it.
import type { ContactList, ContactRecord } from "../../../contract/records/contacts.js";
import { describeDamage, type ContactStore } from "../../lib/contacts/contact-store.js";
import { titleOf } from "../../lib/contacts/contact-texts.js";
import { createListeners } from "../../lib/listeners.js";
import { createLogger } from "../../lib/logger.js";
import { state } from "../state.js";

const log = createLogger("contacts");
const loads = createListeners("contacts");
const changes = createListeners("contacts");
let fault = "";
let others: Pick<ContactList, "earlier" | "isShared"> = { earlier: [], isShared: false };

/** Called when the page has reloaded the book. */
export const onContactsLoaded = loads.add;

/** Called when the user has changed the book. */
export const onContactsChanged = changes.add;

export const contactStore: ContactStore = {
  isSame: (one, other) => one === other,
  getContacts: () => state.contacts,
  findContactByAddress,
  async addContact(fields) {
    await zano.contactsAdd(fields);
    await afterChange();
  },
  async editContact({ id, ...fields }) {
    await zano.contactsUpdate(id, fields);
    await afterChange();
  },
  async removeContact(id) {
    await zano.contactsRemove(id);
    await afterChange();
  },
  describeFault: () => fault,
  isShared: () => others.isShared,
};

/** Never throws: the known contacts stay, and the book says that it can't be read. */
export async function loadContacts(): Promise<void> {
  try {
    const { contacts, isDamaged, damagedCopy, ...rest } = await zano.contactsList();
    state.contacts = contacts;
    others = rest;
    fault = describeDamage(isDamaged, damagedCopy);
  } catch (error) {
    fault = (error as Error).message;
    log.warn("failed to load contacts:", fault);
  }
  loads.tell();
}

export function findContactByAddress(address: string) {
  return address ? state.contacts.find((contact) => contact.address === address) : undefined;
}

/**
 * Returns what the contact was before another holder gave it another address, and the contacts under the same name that
 * the book has or had before another holder changed it.
 */
export function findCounterparts(contact: ContactRecord): ContactRecord[] {
  const isNamesake = (other: ContactRecord) => nameOf(other) === nameOf(contact);
  const earlier = others.earlier.filter(
    (other) => other.replacedBy === contact.id || isNamesake(other.contact),
  );
  return [...state.contacts.filter(isNamesake), ...earlier.map((other) => other.contact)];
}

/** Returns the contacts that another holder deleted, unless they seem to have been added again. */
export function findDeletedContacts(): ContactRecord[] {
  const foreign = state.contacts.filter((contact) => contact.changedByOthersAt !== undefined);
  const names = new Set(foreign.map(nameOf));
  return others.earlier
    .filter(({ contact, isMissing }) => isMissing && !names.has(nameOf(contact)))
    .map(({ contact }) => contact);
}

/** Called after every change that the main process has saved. */
export async function afterChange(): Promise<void> {
  await loadContacts();
  changes.tell();
}

/** The same for names that a reader can't tell apart. */
function nameOf(contact: ContactRecord): string {
  return titleOf(contact)
    .normalize("NFKC")
    .replace(/[\p{C}\s]/gu, "")
    .toLowerCase();
}
