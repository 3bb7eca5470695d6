import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  renameSync,
  unlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";

/**
 * Replaces a file, so that its path names the old or the new one whole whatever happens meanwhile.
 * Files with secrets are for their owner only.
 */
export function writeFileAtomic(
  file: string,
  content: string | Uint8Array,
  { ownerOnly = false } = {},
): void {
  const folder = path.dirname(file);
  const temporary = `${file}.${process.pid}.tmp`;
  mkdirSync(folder, { recursive: true });
  try {
    // Unflushed, the rename could reach the disk before the contents and leave an empty file.
    writeFileSync(temporary, content, { mode: ownerOnly ? 0o600 : 0o666, flush: true });
    renameSync(temporary, file);
  } catch (error) {
    try {
      unlinkSync(temporary);
    } catch {
      // The first error is the one to tell.
    }
    throw error;
  }
  flushFolder(folder);
}

/** Makes a rename in the folder outlast a power failure, where the system can do that. */
function flushFolder(folder: string): void {
  try {
    const handle = openSync(folder, "r");
    try {
      fsyncSync(handle);
    } finally {
      closeSync(handle);
    }
  } catch {
    // The contents are on the disk already, and the path names a complete file either way.
  }
}
