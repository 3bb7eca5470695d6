// Reads contacts from a file that the user has chosen: first to show what would change, then to change it.
import { readFileSync, statSync } from "node:fs";
import type {
  ContactFields,
  ContactRecord,
  ImportResult,
  ImportSummary,
} from "../../contract/records/contacts.js";
import { findByKey, insertContact, isSameContact, rewriteContact } from "./book-edits.js";
import { changeBook, readBook } from "./book-file.js";
import { contactKey, readContactFields } from "./contact-fields.js";
import type { ContactBook } from "./model.js";

type ImportedContact = ContactFields & Pick<ContactRecord, "changedByOthersAt">;
type Kind = Exclude<keyof ImportSummary, "total">;

/** Room for 80,000 contacts with the longest names. Anything larger isn't a contact book. */
const MAX_FILE_BYTES = 64 * 1024 * 1024;

export function previewImport(file: string): ImportSummary {
  const summary = { news: 0, exacts: 0, conflicts: 0, invalid: 0, total: 0 };
  const book = readBook();
  for (const fields of readEntries(file)) {
    summary[compare(fields, findKnown(book, fields))] += 1;
    summary.total += 1;
  }
  return summary;
}

/** Reads the file again, since it may have changed after the preview. */
export function importContacts(file: string, replaceConflicts: boolean): ImportResult {
  const entries = readEntries(file);
  return changeBook((book) => {
    const result = { added: 0, replaced: 0, skipped: 0 };
    for (const fields of entries) {
      const known = findKnown(book, fields);
      if (fields && !known) {
        insertContact(book, fields);
        result.added += 1;
      } else if (fields && known && replaceConflicts && compare(fields, known) === "conflicts") {
        rewriteContact(book, known, fields);
        result.replaced += 1;
      } else result.skipped += 1;
    }
    return result;
  });
}

function findKnown(book: ContactBook, fields: ContactFields | null): ContactRecord | undefined {
  if (!fields) return undefined;
  // Several contacts can have the same alias, and the one without an address is the exact match.
  return (
    findByKey(book, contactKey(fields)) ??
    book.contacts.find((contact) => isSameContact(contact, fields))
  );
}

function compare(fields: ContactFields | null, known?: ContactRecord): Kind {
  if (!fields) return "invalid";
  if (!known) return "news";
  const isEqual = (["name", "address", "alias"] as const).every(
    (key) => fields[key] === known[key],
  );
  return isEqual ? "exacts" : "conflicts";
}

/** Null for an entry that can't be a contact, and for one that repeats another. */
function readEntries(file: string): (ImportedContact | null)[] {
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
    const changedByOthersAt = readForeignChange(entry as ImportedContact);
    return changedByOthersAt === undefined ? fields : { ...fields, changedByOthersAt };
  });
}

/** Dates the change to the import, since earlier payments say nothing about a contact from the file. */
function readForeignChange({ changedByOthersAt: exported }: ImportedContact): number | undefined {
  if (typeof exported !== "number") return undefined;
  return exported && Date.now();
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
