// Recognises a wallet's file by its content, whatever has become of its name, folder and dates.
import { closeSync, existsSync, openSync, readSync } from "node:fs";
import path from "node:path";
import type { FileFault } from "../../contract/records/wallet-program.js";
import { isSilent } from "../silent-drives.js";

/** These bytes hold random numbers that the program chose when it wrote the file, so no two files share them. */
export const MARK_BYTES = 64;
/** How many looks in a row must find the same fault: a backup may be incomplete while it is being restored. */
const SURE_AFTER_LOOKS = 2;

/** Returns "" if there is no such file, or an empty one. Throws if there is one that can't be read. */
export function markFile(file: string): string {
  let handle: number;
  try {
    handle = openSync(file, "r");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return "";
    throw error;
  }
  try {
    const start = Buffer.alloc(MARK_BYTES);
    return start.toString("hex", 0, readSync(handle, start, 0, MARK_BYTES, 0));
  } finally {
    closeSync(handle);
  }
}

/** Returns "" for a missing file, and null where nothing can be told, for example while a network drive is away. */
export function readMark(file: string): string | null {
  if (isSilent(file)) return null;
  try {
    return markFile(file) || (existsSync(path.dirname(file)) ? "" : null);
  } catch {
    return null;
  }
}

/** Returns a function that takes what each of a series of looks has found, and returns only faults that last. */
export function createFaultFilter(): (found: FileFault | null) => FileFault | null {
  let last: FileFault | null = null;
  let looks = 0;
  return (found) => {
    looks = found === last ? looks + 1 : 1;
    last = found;
    return looks >= SURE_AFTER_LOOKS ? found : null;
  };
}
