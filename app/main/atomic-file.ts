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
 * Replaces a file so that its path always leads to the complete old or the complete new one, whatever happens
 * meanwhile. Files with secrets are readable only by their owner.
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
      // The first error is the one to report.
    }
    throw error;
  }
  flushFolder(folder);
}

/**
 * Finds the temporary files that interrupted replacements left in a folder, each with the file that it was for.
 * Call it before this process writes there itself: the system may have given it the id of an earlier process.
 */
export function findInterruptedWrites(folder: string): { target: string; temporary: string }[] {
  return readNames(folder).flatMap((name) => {
    // Longer numbers aren't process ids, but may be a date in a name that the user gave.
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
