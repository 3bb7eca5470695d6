// Recognises a wallet's file by its content, whatever has become of its name, folder and dates.
import { closeSync, openSync, readSync } from "node:fs";

/** These bytes hold random numbers that the program chose when it wrote the file, so no two files share them. */
export const MARK_BYTES = 64;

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
