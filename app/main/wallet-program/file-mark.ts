// Recognises a wallet's file by its content, whatever has become of its name, folder and dates.
import { createHash } from "node:crypto";
import { closeSync, openSync, readSync } from "node:fs";

/** Both programs encrypt what is at the start of a file anew each time they save, so no two files share it. */
const START_BYTES = 4_096;

/** Returns "" if there is no such file. Throws if there is one that can't be read. */
export function markFile(file: string): string {
  let handle: number;
  try {
    handle = openSync(file, "r");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return "";
    throw error;
  }
  try {
    const start = Buffer.alloc(START_BYTES);
    const length = readSync(handle, start, 0, START_BYTES, 0);
    return createHash("sha256").update(start.subarray(0, length)).digest("hex");
  } finally {
    closeSync(handle);
  }
}
