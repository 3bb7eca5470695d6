// Replaces files of a wallet program in the application's own folder, also while the program runs from there.
import { randomUUID } from "node:crypto";
import { existsSync, unlinkSync } from "node:fs";
import path from "node:path";
import { moveFile } from "../../shell/index.js";
import { readNames, writeFileAtomic } from "../atomic-file.js";

const REPLACED = ".replaced";

/** A running program keeps the file that it was started from. */
export function replaceProgramFile(file: string, content: Uint8Array): void {
  // Windows doesn't let a running program's file be replaced, but lets it be renamed.
  if (process.platform === "win32" && existsSync(file)) {
    moveFile(file, `${file}.${randomUUID()}${REPLACED}`);
  }
  writeFileAtomic(file, content);
}

/** Deletes the replaced files in the folder, except for those of programs that still run. */
export function deleteReplacedFiles(folder: string): void {
  for (const name of readNames(folder).filter((name) => name.endsWith(REPLACED))) {
    try {
      unlinkSync(path.join(folder, name));
    } catch {
      // A later start deletes it.
    }
  }
}
