// The contact book as the page knows it. The main process keeps it, because the holders of a wallet can share
// it.
import { describeDamage, type ContactStore } from "../../lib/contacts/contact-store.js";
import { createListeners } from "../../lib/listeners.js";
import { createLogger } from "../../lib/logger.js";
import { state } from "../state.js";

const log = createLogger("contacts");
const loads = createListeners("contacts");
const changes = createListeners("contacts");
let fault = "";

/** The page has read the book anew. */
export const onContactsLoaded = loads.add;

/** The user has changed the book. */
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
};

/** Never fails: what was known stays, and the book says that it can't be read. */
export async function loadContacts(): Promise<void> {
  try {
    const { contacts, isDamaged, damagedCopy } = await zano.contactsList();
    state.contacts = contacts;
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

/** For every change that the main process has kept. */
export async function afterChange(): Promise<void> {
  await loadContacts();
  changes.tell();
}
