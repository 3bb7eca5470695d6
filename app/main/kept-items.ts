// Files for what the pages store and the user can't afford to lose. A browser's own storage reaches the disk
// up to a minute late; these files are on it before the request is answered.
import { readFileSync } from "node:fs";
import path from "node:path";
import {
  KEPT_KEYS,
  type KeptItems,
  type KeptKey,
  type UnreadItem,
} from "../contract/kept-items.js";
import { desktop } from "../shell/index.js";
import { writeFileAtomic } from "./atomic-file.js";

/**
 * As much as a browser's storage holds, so that older data from there fits. The limit applies to each entry
 * separately: a long list of notes never takes the room that a payment's mark needs.
 */
export const MAX_ITEM_CHARS = 5 * 1024 * 1024;

const fileOf = (key: KeptKey) => path.join(desktop.getFolder("userData"), "kept", `${key}.json`);

export function readKeptItems(): KeptItems {
  return Object.fromEntries(
    KEPT_KEYS.map((key) => [key, read(fileOf(key))]).filter(([, text]) => text !== undefined),
  ) as KeptItems;
}

/** Returns once the text would survive a power failure. When it throws, the old one is still there. */
export function writeKeptItem(key: KeptKey, text: string): void {
  checkKey(key);
  if (typeof text !== "string" || text.length > MAX_ITEM_CHARS) {
    throw new Error("An entry can't hold this");
  }
  writeFileAtomic(fileOf(key), text, { ownerOnly: true });
}

/** Keeps a copy of a text that its page can't read, before another one replaces it. */
export function copyKeptItem(key: KeptKey): string {
  checkKey(key);
  const copy = `${fileOf(key)}.damaged-${Date.now()}`;
  writeFileAtomic(copy, readFileSync(fileOf(key)), { ownerOnly: true });
  return copy;
}

/** The key comes from a page. */
function checkKey(key: KeptKey): void {
  if (!KEPT_KEYS.includes(key)) throw new Error("There is no such entry");
}

function read(file: string): string | UnreadItem | undefined {
  try {
    return readFileSync(file, "utf8");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    console.warn("[storage] a file can't be read:", (error as Error).message);
    return { unreadFile: file };
  }
}
