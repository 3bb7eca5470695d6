// The contacts of one network: names for addresses that the user pays repeatedly. They belong to this
// computer, not to a wallet.
import { type FormerPayees, markChangedPayees } from "../../../contract/changed-payees.js";
import type { KeptKey } from "../../../contract/kept-items.js";
import { createListeners } from "../listeners.js";
import { isUnread } from "../page/kept-items.js";
import { createKeptRecord } from "../page/kept-record.js";

const ID_BYTES = 8;

/** The fields that the user fills in. */
export interface ContactFields {
  /** May be empty. */
  name: string;
  /** May be empty if there is an alias. */
  address: string;
  /** Without the "@", or "". Only for networks that have aliases. */
  alias?: string;
}

export interface Contact extends ContactFields {
  id: string;
  /** When it came to stand for another recipient, in epoch milliseconds. Missing if it never did. */
  addressChangedAt?: number;
  /** Only another holder of one of the user's wallets has written where it leads. */
  isForeign?: boolean;
}

/** Changes throw with a message for the user, and then nothing has changed. */
export interface ContactStore {
  /** Whether two texts name the same recipient. */
  isSame: (one: string, other: string) => boolean;
  getContacts: () => Contact[];
  findContactByAddress: (address: string) => Contact | undefined;
  addContact: (fields: ContactFields) => Promise<void>;
  /** A contact that has been deleted in the meantime stays deleted. */
  editContact: (contact: Contact) => Promise<void>;
  removeContact: (id: string) => Promise<void>;
  /** What the user has to know about the whole book, or "". */
  describeFault: () => string;
  /** Whether additions and deletions reach other people's books. Without this function, they never do. */
  isShared?: () => boolean;
}

/** A book that the page keeps by itself. */
export interface KeptContactStore extends ContactStore {
  /** Called after each change. */
  onContactsChanged: (listener: () => void) => void;
}

interface StoredContact extends Contact {
  /** In epoch milliseconds, like the next field. */
  createdAt: number;
  updatedAt: number;
}

export interface ContactStoreOptions {
  storageKey: KeptKey;
  /** Whether two texts are the same address. */
  isSame?: (one: string, other: string) => boolean;
}

const UNREAD_TEXT =
  "Your contacts can't be read right now. Make sure that no other program is using their file, then restart the application.";
const DAMAGED_TEXT =
  "Your contacts can't be read, because their file is damaged. The file stays as it is until you add a contact, and a copy of it is kept then.";

/** `copy` is the path of the damaged file's copy once a change has replaced the file, or "". */
export function describeDamage(isDamaged: boolean, copy: string): string {
  if (isDamaged) return DAMAGED_TEXT;
  return copy && `Your earlier contacts could not be read. The damaged file was kept as ${copy}.`;
}

export function createContactStore({
  storageKey,
  isSame = (one, other) => one === other,
}: ContactStoreOptions): KeptContactStore {
  const changes = createListeners("contacts");
  const book = createKeptRecord<unknown>(storageKey, (entries) => {
    const contacts = entries.get("contacts");
    return Array.isArray(contacts) && contacts.every(isContact);
  });

  /** In the order in which they were added. */
  function getContacts(): StoredContact[] {
    const contacts = book.read().get("contacts");
    return Array.isArray(contacts) ? contacts.filter(isContact) : [];
  }

  function findContactByAddress(address: string): StoredContact | undefined {
    return getContacts().find((contact) => isSame(contact.address, address));
  }

  function addContact({ name, address }: ContactFields): Promise<void> {
    const now = Date.now();
    const contact = { id: makeId(), name, address, createdAt: now, updatedAt: now };
    return keep(contact, (contacts) => [...contacts, contact]);
  }

  function editContact({ id, name, address }: Contact): Promise<void> {
    const edited = { id, name, address, updatedAt: Date.now() };
    return keep(edited, (contacts) =>
      contacts.map((contact) => (contact.id === id ? { ...contact, ...edited } : contact)),
    );
  }

  function removeContact(id: string): Promise<void> {
    return change((contacts) => contacts.filter((contact) => contact.id !== id));
  }

  async function keep({ id, address }: Contact, edit: Parameters<typeof change>[0]): Promise<void> {
    const known = findContactByAddress(address);
    if (known && known.id !== id) throw new Error("That address is already in your contacts.");
    await change(edit);
  }

  /** Resolves once the change is on the disk. */
  async function change(edit: (contacts: StoredContact[]) => StoredContact[]): Promise<void> {
    try {
      await book.change((entries) => {
        const before = getContacts();
        const contacts = structuredClone(edit(before));
        const formerPayees = { ...(entries.get("formerPayees") as FormerPayees | undefined) };
        markChangedPayees(before, contacts, formerPayees);
        entries.set("version", 1);
        entries.set("contacts", contacts);
        entries.set("formerPayees", formerPayees);
      });
    } catch (cause) {
      const notSaved = `Your contacts could not be saved. ${(cause as Error).message}`;
      throw new Error(isUnread(storageKey) ? UNREAD_TEXT : notSaved, { cause });
    }
    changes.tell();
  }

  return {
    isSame,
    getContacts,
    findContactByAddress,
    addContact,
    editContact,
    removeContact,
    onContactsChanged: changes.add,
    describeFault: () =>
      isUnread(storageKey) ? UNREAD_TEXT : describeDamage(book.isDamaged(), book.getDamagedCopy()),
  };
}

function isContact(value: unknown): value is StoredContact {
  const { id, name, address } = (value ?? {}) as Partial<Contact>;
  return [id, name, address].every((text) => typeof text === "string");
}

function makeId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(ID_BYTES));
  return `c_${Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("")}`;
}
