// A record stored as JSON among the kept items, with its entries by name.
import type { KeptKey } from "../../../contract/kept-items.js";
import { readItem, writeItem } from "./kept-items.js";

type Entries<Entry> = ReadonlyMap<string, Entry>;

const copies: (() => Promise<void>)[] = [];

/** Copies each damaged record that the page uses. The main process then lists it as damaged. Never throws. */
export async function copyDamagedRecords(): Promise<void> {
  await Promise.allSettled(copies.map((copy) => copy()));
}

/**
 * Create only one per key, because it runs that key's changes one after another. `isSound` says whether the
 * parsed entries can be used; text that isn't a record always counts as damaged.
 */
export function createKeptRecord<Entry>(
  key: KeptKey,
  isSound: (entries: Entries<Entry>) => boolean = () => true,
) {
  /** Cached, because a page of the history reads an entry for every row. */
  let last = { text: "", entries: new Map() as Entries<Entry>, isDamaged: false };
  let lastChange: Promise<void> = Promise.resolve();
  let copy = "";

  function load() {
    const text = readItem(key);
    if (text === last.text) return last;
    const entries = parse<Entry>(text);
    const isDamaged = text !== "" && !(entries && isSound(entries));
    last = { text, entries: entries ?? new Map(), isDamaged };
    return last;
  }

  /** The damaged text may still hold the user's data. */
  async function copyIfDamaged(): Promise<void> {
    if (load().isDamaged) copy ||= await zano.keptCopy(key);
  }

  /**
   * Resolves once the change is on disk; when it rejects, nothing has changed. `edit` gets the entries with
   * all earlier changes applied.
   */
  function change(edit: (entries: Map<string, Entry>) => void): Promise<void> {
    const run = lastChange.then(async () => {
      await copyIfDamaged();
      const changed = new Map(load().entries);
      edit(changed);
      await writeItem(key, JSON.stringify(Object.fromEntries(changed)));
    });
    lastChange = run.catch(() => {});
    return run;
  }

  copies.push(copyIfDamaged);
  return {
    read: () => load().entries,
    change,
    isDamaged: () => load().isDamaged,
    /** The copy of a damaged record that a change has replaced since the page started, or "". */
    getDamagedCopy: () => copy,
  };
}

/** Reads a record that the caller never changes. It may belong to another page. */
export function readKeptRecord<Entry>(key: KeptKey): Entries<Entry> {
  return parse<Entry>(readItem(key)) ?? new Map<string, Entry>();
}

function parse<Entry>(text: string): Entries<Entry> | null {
  try {
    const value = JSON.parse(text) as Record<string, Entry> | null;
    return value && typeof value === "object" ? new Map(Object.entries(value)) : null;
  } catch {
    return null;
  }
}
