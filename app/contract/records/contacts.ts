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
  /** When it came to stand for another recipient. Missing if it never did. */
  addressChangedAt?: number;
}

export interface ListedContact extends ContactRecord {
  /** Only other holders of a wallet have written its address, or its alias if it has no address. */
  isForeign?: boolean;
}

/** A contact that another holder of a wallet deleted, or gave another address. */
export interface DeletedContact {
  key: string;
  /** The contact as the user had it. */
  contact: ContactRecord;
  deletedAt: number;
  /** What took its place, if the book has that. */
  replacement?: ContactRecord;
}

export interface ContactList {
  /** Sorted by name, with those without a name last. */
  contacts: ListedContact[];
  /** The user hasn't decided yet whether to bring them back. */
  deleted: DeletedContact[];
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
  /** Entries that would bring back what the book has deleted or replaced. */
  deleted: number;
  invalid: number;
  total: number;
}

export type ImportPreviewAnswer =
  ({ ok: true; filePath: string } & ImportSummary) | { ok: false; canceled: true } | Failure;

export interface ImportOptions {
  filePath: string;
  replaceConflicts: boolean;
  withDeleted: boolean;
}

export interface ImportResult {
  added: number;
  replaced: number;
  skipped: number;
}
