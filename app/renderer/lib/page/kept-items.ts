// Storage for what the user can't do without. The main process keeps it on the disk, and the page reads
// from the copy that it gets at its start.
import { KEPT_KEYS, type KeptKey, type UnreadItem } from "../../../contract/kept-items.js";
import { createLogger } from "../logger.js";
import * as pageStorage from "./page-storage.js";

const log = createLogger("storage");

/** Undefined while it isn't known what is kept: a write would replace it. */
let items: Map<string, string | UnreadItem> | undefined;

/**
 * Called at the start of a page, before anything reads. Returns the first file that can't be read, without
 * its path when nothing can, or undefined. An entry that isn't read can't be written either.
 */
export async function loadKeptItems(): Promise<UnreadItem | undefined> {
  try {
    items = new Map(Object.entries(await zano.keptRead()));
  } catch (error) {
    log.error("nothing could be read:", error);
    return { unreadFile: "" };
  }
  for (const key of KEPT_KEYS) void takeOver(key, items);
  return [...items.values()].find((item) => typeof item === "object");
}

/** The kept text, or "" when there is none or it could not be read. */
export function readItem(key: KeptKey): string {
  const item = items?.get(key);
  return typeof item === "string" ? item : "";
}

export function isUnread(key: KeptKey): boolean {
  return !items || typeof items.get(key) === "object";
}

/** Answers once the text is on the disk. Until then, and when it fails, the old one is read. */
export async function writeItem(key: KeptKey, text: string): Promise<void> {
  if (isUnread(key)) throw new Error("What is kept could not be read");
  await zano.keptWrite(key, text);
  items?.set(key, text);
}

/** Earlier versions left the text to the browser, and there it stays until it is on the disk. */
async function takeOver(key: KeptKey, items: Map<string, string | UnreadItem>): Promise<void> {
  const earlier = pageStorage.readItem(key);
  if (!earlier || isUnread(key)) return;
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
