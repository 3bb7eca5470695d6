// The contacts of one network: addresses that the user pays again, with names for them. They belong to
// this computer and not to a wallet.
import type { KeptKey } from "../../../bridge/kept-items.js";
import { createKeptRecord } from "../page/kept-record.js";

/** In UTF-16 units, as a text field counts. */
export const MAX_NAME_LENGTH = 80;

const ID_BYTES = 8;

export interface Contact {
  id: string;
  /** May be empty. */
  name: string;
  address: string;
  /** In epoch milliseconds, as the next one. */
  createdAt: number;
  updatedAt: number;
}

export interface ContactStoreOptions {
  storageKey: KeptKey;
  /** Whether two texts are the same address. */
  isSame?: (one: string, other: string) => boolean;
}

export type ContactStore = ReturnType<typeof createContactStore>;

export function createContactStore({
  storageKey,
  isSame = (one, other) => one === other,
}: ContactStoreOptions) {
  const book = createKeptRecord<unknown>(storageKey, (entries) => {
    const contacts = entries.get("contacts");
    return Array.isArray(contacts) && contacts.every(isContact);
  });

  /** In the order in which they were added. */
  function getContacts(): Contact[] {
    const contacts = book.read().get("contacts");
    return Array.isArray(contacts) ? contacts.filter(isContact) : [];
  }

  function findContactByAddress(address: string): Contact | undefined {
    return getContacts().find((contact) => isSame(contact.address, address));
  }

  /** Like every change, it answers once it is on the disk, and nothing has changed when it fails. */
  function addContact({ name, address }: Pick<Contact, "name" | "address">): Promise<void> {
    const now = Date.now();
    const contact = { id: makeId(), name, address, createdAt: now, updatedAt: now };
    return change((contacts) => [...contacts, contact]);
  }

  /** One that was deleted meanwhile stays deleted. */
  function editContact({ id, name, address }: Pick<Contact, "id" | "name" | "address">) {
    const edited = { name, address, updatedAt: Date.now() };
    return change((contacts) =>
      contacts.map((contact) => (contact.id === id ? { ...contact, ...edited } : contact)),
    );
  }

  function removeContact(id: string): Promise<void> {
    return change((contacts) => contacts.filter((contact) => contact.id !== id));
  }

  function change(edit: (contacts: Contact[]) => Contact[]): Promise<void> {
    return book.change((entries) => {
      entries.set("version", 1);
      entries.set("contacts", edit(getContacts()));
    });
  }

  return {
    isSame,
    getContacts,
    findContactByAddress,
    addContact,
    editContact,
    removeContact,
    isDamaged: book.isDamaged,
    getDamagedCopy: book.getDamagedCopy,
  };
}

function isContact(value: unknown): value is Contact {
  const { id, name, address } = (value ?? {}) as Partial<Contact>;
  return [id, name, address].every((text) => typeof text === "string");
}

function makeId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(ID_BYTES));
  return `c_${Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("")}`;
}
