import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  unlinkSync,
  writeFileSync,
} from "node:fs";
import { rename, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import { moveFile } from "../shell/index.js";
import { throwDescribed } from "./describe-fault.js";
import { refuseSilent } from "./silent-drives.js";

const RETRY_PAUSE_MS = 20;

/**
 * Returns a file's text, or null if there is no such file. Throws if it still can't be read after `patienceMs`:
 * virus scanners open files for a moment, and meanwhile no other program can.
 */
export function readIfExists(file: string, { patienceMs = 0 } = {}): string | null {
  refuseSilent(file);
  const end = performance.now() + patienceMs;
  for (;;) {
    try {
      return readFileSync(file, "utf8");
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
      if (performance.now() >= end) throw error;
    }
    // Blocks the process, because the callers can't go on without the file.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, RETRY_PAUSE_MS);
  }
}

/**
 * Replaces a file so that its path always leads to the complete old or the complete new one, whatever happens
 * meanwhile. Files with secrets are readable only by their owner. An error's message is for the user.
 */
export function writeFileAtomic(
  file: string,
  content: string | Uint8Array,
  { ownerOnly = false } = {},
): void {
  refuseSilent(file);
  const folder = path.dirname(file);
  const temporary = `${file}.${process.pid}.tmp`;
  try {
    mkdirSync(folder, { recursive: true });
    // Unflushed, the rename could reach the disk before the contents and leave an empty file.
    writeFileSync(temporary, content, { mode: ownerOnly ? 0o600 : 0o666, flush: true });
    moveFile(temporary, file);
  } catch (error) {
    try {
      unlinkSync(temporary);
    } catch {
      // The first error is the one to report.
    }
    throwDescribed(error);
  }
  flushFolder(folder);
}

/**
 * The same for a large file, without blocking the process. Tries only once, and throws a plain error. `isMeant` is
 * asked in the last moment whether the file may still be replaced.
 */
export async function replaceFile(
  file: string,
  content: Uint8Array,
  isMeant: () => boolean,
): Promise<void> {
  const temporary = `${file}.${process.pid}.tmp`;
  try {
    await writeFile(temporary, content, { mode: 0o600, flush: true });
    if (!isMeant()) throw new Error("Another file has taken its place.");
    await rename(temporary, file);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
  flushFolder(path.dirname(file));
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

/** Returns nothing for a folder that can't be read. */
export function readNames(folder: string): string[] {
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
