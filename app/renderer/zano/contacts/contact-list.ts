// The page's copy of the contact book. The main process keeps the book, because the holders of a wallet can
// share it.
import type { ContactList, DeletedContact } from "../../../contract/records/contacts.js";
import { describeDamage, type ContactStore } from "../../lib/contacts/contact-store.js";
import { createListeners } from "../../lib/listeners.js";
import { createLogger } from "../../lib/logger.js";
import { state } from "../state.js";

const log = createLogger("contacts");
const loads = createListeners("contacts");
const changes = createListeners("contacts");
let fault = "";
let others: Pick<ContactList, "deleted" | "isShared"> = { deleted: [], isShared: false };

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

export const getDeletedContacts = (): DeletedContact[] => others.deleted;

/** Called after every change that the main process has saved. */
export async function afterChange(): Promise<void> {
  await loadContacts();
  changes.tell();
}
