// A record among the kept items, as JSON: its entries by their names.
import type { KeptKey } from "../../../contract/kept-items.js";
import { readItem, writeItem } from "./kept-items.js";

type Entries<Entry> = ReadonlyMap<string, Entry>;

/**
 * Only one for each key, because changes wait for each other in it. `isSound` tells whether all that was
 * read can be used; what isn't any record never is.
 */
export function createKeptRecord<Entry>(
  key: KeptKey,
  isSound: (entries: Entries<Entry>) => boolean = () => true,
) {
  /** Parsed once a text: a page of the history asks for an entry with every row. */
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

  /**
   * Answers once the change is on the disk; when it fails, nothing has changed. `edit` gets the entries as
   * the changes before it have left them.
   */
  function change(edit: (entries: Map<string, Entry>) => void): Promise<void> {
    const run = lastChange.then(async () => {
      const { entries, isDamaged } = load();
      // The user's data may still be in there.
      if (isDamaged) copy ||= await zano.keptCopy(key);
      const changed = new Map(entries);
      edit(changed);
      await writeItem(key, JSON.stringify(Object.fromEntries(changed)));
    });
    lastChange = run.catch(() => {});
    return run;
  }

  return {
    read: () => load().entries,
    change,
    isDamaged: () => load().isDamaged,
    /** The file with the damaged record that a change has replaced since the page's start, or "". */
    getDamagedCopy: () => copy,
  };
}

function parse<Entry>(text: string): Entries<Entry> | null {
  try {
    const value = JSON.parse(text) as Record<string, Entry> | null;
    return value && typeof value === "object" ? new Map(Object.entries(value)) : null;
  } catch {
    return null;
  }
}
