// A record among the kept items, as JSON: its entries by their names.
import type { KeptKey } from "../../../bridge/kept-items.js";
import { readItem, writeItem } from "./kept-items.js";

/** Only one for each key, because changes wait for each other in it. */
export function createKeptRecord<Entry>(key: KeptKey) {
  /** Parsed once a text: a page of the history asks for an entry with every row. */
  let last = { text: "", entries: new Map<string, Entry>() };
  let lastChange: Promise<void> = Promise.resolve();

  function read(): ReadonlyMap<string, Entry> {
    const text = readItem(key);
    if (text !== last.text) last = { text, entries: parse(text) };
    return last.entries;
  }

  /**
   * Answers once the change is on the disk; when it fails, nothing has changed. `edit` gets the entries as
   * the changes before it have left them.
   */
  function change(edit: (entries: Map<string, Entry>) => void): Promise<void> {
    const run = lastChange.then(() => {
      const entries = new Map(read());
      edit(entries);
      return writeItem(key, JSON.stringify(Object.fromEntries(entries)));
    });
    lastChange = run.catch(() => {});
    return run;
  }

  return { read, change };
}

function parse<Entry>(text: string): Map<string, Entry> {
  try {
    return new Map(Object.entries(JSON.parse(text) as Record<string, Entry>));
  } catch {
    return new Map();
  }
}
