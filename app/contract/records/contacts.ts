import type { Failure } from "./application.js";

/** An entry of the contact book. It has an address, an alias or both; what is missing is empty. */
export interface ContactRecord {
  id: string;
  name: string;
  address: string;
  /** Without its leading at sign. */
  alias: string;
  createdAt: number;
  updatedAt: number;
  /**
   * When another holder of a wallet last changed the name or the recipient, by this computer's clock. 0 if it
   * isn't known whose change it was, and missing if it was the user's.
   */
  changedByOthersAt?: number;
}

export interface EarlierContact {
  /** The contact as the user had it before another holder of a wallet renamed or deleted it. */
  contact: ContactRecord;
  /** It was deleted, and the user hasn't decided yet whether to bring it back. */
  isMissing: boolean;
  /** The id of the contact that it became when it got another address. */
  replacedBy?: string;
}

export interface ContactList {
  /** Sorted by name, with those without a name last. */
  contacts: ContactRecord[];
  earlier: EarlierContact[];
  /** Other holders of a wallet get the user's changes and deletions. */
  isShared: boolean;
  /** Some are missing, because their file is damaged. The file isn't touched until a contact changes. */
  isDamaged: boolean;
  /** The copy of a damaged file that a change has replaced since the application's start, or "". */
  damagedCopy: string;
}

/** What the user gives for a contact. */
export interface ContactFields {
  name: string;
  address: string;
  alias: string;
}

export type ContactsExportAnswer =
  { ok: true; filePath: string; count: number } | { ok: false; canceled: true } | Failure;

/** What a file of contacts would change. */
export interface ImportSummary {
  news: number;
  exacts: number;
  /** Entries that differ from a contact with the same address or alias. */
  conflicts: number;
  invalid: number;
  total: number;
}

export type ImportPreviewAnswer =
  ({ ok: true; filePath: string } & ImportSummary) | { ok: false; canceled: true } | Failure;

export interface ImportResult {
  added: number;
  replaced: number;
  skipped: number;
}
