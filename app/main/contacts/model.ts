// The contact book, and its contacts as wallets share them.
import type { FormerPayees } from "../../contract/changed-payees.js";
import type { ContactFields, ContactRecord } from "../../contract/records/contacts.js";

/** Times in epoch milliseconds, keyed by contact key. */
export type Stamps = Record<string, number>;

/** Who wrote or deleted a contact. If the user did, `wallets` and `changedIn` are missing. */
export interface Origin {
  /** The wallets whose other holders gave it to the user. */
  wallets?: string[];
  /** The wallet whose other holders made the latest change. */
  changedIn?: string;
  /** The user deleted or replaced it, and hasn't changed it since. Another holder may have added it again. */
  isGivenUp?: true;
}

export interface ContactBook {
  /** In the order in which they were added. */
  contacts: ContactRecord[];
  /** When a contact was deleted, or got another key. */
  deletedKeys: Stamps;
  /** For a deleted contact's key, that of the contact that took its place, or "" if none did. Missing if unknown. */
  replacements: Record<string, string>;
  /**
   * Contacts as the user had them before another holder changed or deleted them, by contact key like the next field. The
   * user's own changes and deletions are final and end this.
   */
  earlier: Record<string, ContactRecord>;
  origins: Record<string, Origin>;
  formerPayees: FormerPayees;
  /** What the other holders of each wallet have yet to get. */
  sync: Record<string, { dirty: Stamps }>;
}

/** A contact as the holders of a wallet send it to each other. */
export interface SharedContact extends ContactFields {
  key: string;
  updatedAt: number;
  /** If so, its fields are empty. */
  deleted: boolean;
  /** The key of the contact that took a deleted one's place, or "" if none did. Missing if unknown. */
  replacedBy?: string;
}
