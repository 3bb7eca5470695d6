// Storage for what the user can't do without. The main process keeps it on the disk, and the page reads
// from the copy that it gets at its start.
import { KEPT_KEYS, type KeptKey } from "../../../bridge/kept-items.js";
import { createLogger } from "../logger.js";
import * as pageStorage from "./page-storage.js";

const log = createLogger("storage");

/** Undefined while it isn't known what is kept: whoever wrote then would replace it. */
let items: Map<string, string> | undefined;

/** Called once at the start of a page, before anything reads. Without an answer, nothing can be written. */
export async function loadKeptItems(): Promise<void> {
  try {
    items = new Map(Object.entries(await zano.keptRead()));
  } catch (error) {
    return log.error("nothing could be read:", error);
  }
  for (const key of KEPT_KEYS) void takeOver(key, items);
}

/** The kept text, or "" when there is none. */
export function readItem(key: KeptKey): string {
  return items?.get(key) ?? "";
}

/** Answers once the text is on the disk. Until then, and when it fails, the old one is read. */
export async function writeItem(key: KeptKey, text: string): Promise<void> {
  if (!items) throw new Error("What is kept could not be read");
  await zano.keptWrite(key, text);
  items.set(key, text);
}

/** Earlier versions left the text to the browser, and there it stays until it is on the disk. */
async function takeOver(key: KeptKey, items: Map<string, string>): Promise<void> {
  const earlier = pageStorage.readItem(key);
  if (!earlier) return;
  if (!items.has(key)) {
    items.set(key, earlier);
    try {
      await writeItem(key, earlier);
    } catch (error) {
      return log.warn(`${key} could not be taken over:`, error);
    }
  }
  pageStorage.takeItem(key);
}
