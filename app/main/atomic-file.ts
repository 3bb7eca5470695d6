import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  unlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { moveFile } from "../shell/index.js";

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
    moveFile(temporary, file);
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

/**
 * What replacements left in a folder when their process was cut off, by the names of the files that they
 * were for. Only true until this process writes there itself: the system may have given it the number of
 * an earlier one.
 */
export function findInterruptedWrites(folder: string): { target: string; temporary: string }[] {
  return readNames(folder).flatMap((name) => {
    // Longer numbers are no process ids, but may be a date in a name that the user gave.
    const [, target, pid] = /^(.+?)\.(\d{1,7})(?:\.\d+)?\.tmp$/.exec(name) ?? [];
    const isGone = Number(pid) === process.pid || !isAlive(Number(pid));
    return target && isGone ? [{ target, temporary: path.join(folder, name) }] : [];
  });
}

export function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM";
  }
}

function readNames(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

/** Makes a rename in the folder outlast a power failure, where the system can do that. */
export function flushFolder(folder: string): void {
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
