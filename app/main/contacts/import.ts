// Reads contacts from a file that the user has chosen: first to show what would change, then to change it.
import { readFileSync, statSync } from "node:fs";
import type {
  ContactFields,
  ContactRecord,
  ImportOptions,
  ImportResult,
  ImportSummary,
} from "../../contract/records/contacts.js";
import {
  claimContact,
  findByKey,
  insertContact,
  isSameContact,
  rewriteContact,
} from "./book-edits.js";
import { changeBook, readBook } from "./book-file.js";
import { contactKey, readContactFields } from "./contact-fields.js";
import { findReplacement } from "./deletions.js";
import type { ContactBook } from "./model.js";

type Kind = Exclude<keyof ImportSummary, "total">;

/** Room for 80,000 contacts with the longest names. Anything larger isn't a contact book. */
const MAX_FILE_BYTES = 64 * 1024 * 1024;

export function previewImport(file: string): ImportSummary {
  const summary = { news: 0, exacts: 0, conflicts: 0, deleted: 0, invalid: 0, total: 0 };
  const book = readBook();
  for (const fields of readEntries(file)) {
    summary[compare(book, fields)] += 1;
    summary.total += 1;
  }
  return summary;
}

/** Reads the file again, since it may have changed after the preview. */
export function importContacts({
  filePath,
  replaceConflicts,
  withDeleted,
}: ImportOptions): ImportResult {
  const entries = readEntries(filePath);
  return changeBook((book) => {
    const result = { added: 0, replaced: 0, skipped: 0 };
    const isDeleted = (fields: ContactFields | null) => compare(book, fields) === "deleted";
    const leftOut = new Set(withDeleted ? [] : entries.filter(isDeleted));
    for (const fields of entries) {
      if (!fields || leftOut.has(fields)) {
        result.skipped += 1;
        continue;
      }
      const known = findKnown(book, fields);
      if (!known) {
        insertContact(book, fields);
        result.added += 1;
      } else if (replaceConflicts && !isEqual(fields, known)) {
        rewriteContact(book, known, fields);
        result.replaced += 1;
      } else result.skipped += 1;
      claimContact(book, contactKey(fields));
    }
    return result;
  });
}

function findKnown(book: ContactBook, fields: ContactFields): ContactRecord | undefined {
  // Several contacts can have the same alias, and the one without an address is the exact match.
  return (
    findByKey(book, contactKey(fields)) ??
    book.contacts.find((contact) => isSameContact(contact, fields))
  );
}

function compare(book: ContactBook, fields: ContactFields | null): Kind {
  if (!fields) return "invalid";
  const known = findKnown(book, fields);
  if (known) return isEqual(fields, known) ? "exacts" : "conflicts";
  return wasGivenUp(book, contactKey(fields)) ? "deleted" : "news";
}

/**
 * Whether the user deleted the contact, or anybody replaced it. An import does bring back what another holder only
 * deleted, and everything if the book is empty.
 */
function wasGivenUp(book: ContactBook, key: string): boolean {
  const isReplaced = findReplacement(book, key) !== undefined;
  return book.contacts.length > 0 && (isReplaced || book.origins[key]?.isGivenUp === true);
}

function isEqual(one: ContactFields, other: ContactFields): boolean {
  return (["name", "address", "alias"] as const).every((key) => one[key] === other[key]);
}

/** Null for an entry that can't be a contact, and for one that repeats another. */
function readEntries(file: string): (ContactFields | null)[] {
  const parsed = readJson(file);
  const { contacts } = (parsed ?? {}) as { contacts?: unknown };
  const entries: unknown = Array.isArray(parsed) ? parsed : contacts;
  if (!Array.isArray(entries))
    throw new Error("Not a contacts file — expected { contacts: [ … ] }.");
  const seen = new Set<string>();
  return entries.map((entry) => {
    const fields = readContactFields(entry);
    const key = fields && contactKey(fields);
    if (!key || seen.has(key)) return null;
    seen.add(key);
    return fields;
  });
}

function readJson(file: string): unknown {
  if (!file || typeof file !== "string") throw new Error("No file selected.");
  const stats = statSync(file);
  if (!stats.isFile() || stats.size > MAX_FILE_BYTES) {
    throw new Error("That file is too large to be a contacts export.");
  }
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    throw new Error("Couldn't read that file — it isn't valid JSON.");
  }
}
