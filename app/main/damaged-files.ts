// The user's files that could be read, but make no sense. They are kept, and the next wallet page names them.
import path from "node:path";
import type { DamagedFile } from "../contract/kept-items.js";
import { moveFile } from "../shell/index.js";
import { flushFolder } from "./atomic-file.js";

const untold: DamagedFile[] = [];

/** Makes way for a new file, and returns the damaged one's new path. */
export function setAside(file: string, { isSettings = false, now = Date.now() } = {}): string {
  const { dir, name, ext } = path.parse(file);
  const kept = path.join(dir, `${name}.unreadable-${now}${ext}`);
  moveFile(file, kept);
  flushFolder(dir);
  noteDamaged({ file: kept, isSettings });
  return kept;
}

/** Records a damaged file that was kept in another way. */
export function noteDamaged(damaged: DamagedFile): void {
  untold.push(damaged);
}

/** Returns the files that were found since the last call. */
export function takeDamaged(): DamagedFile[] {
  return untold.splice(0);
}
