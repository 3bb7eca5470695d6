import { renameSync } from "node:fs";

const PATIENCE_MS = 1000;
const PAUSE_MS = 20;
const HELD = new Set<string | undefined>(["EPERM", "EACCES", "EBUSY"]);

/**
 * Renames a file, replacing any file with the new name. Windows refuses that while another program has
 * either of them open, and virus scanners open every new file for a moment.
 */
export function moveFile(from: string, to: string): void {
  const end = performance.now() + PATIENCE_MS;
  for (;;) {
    try {
      return renameSync(from, to);
    } catch (error) {
      const isHeld =
        process.platform === "win32" && HELD.has((error as NodeJS.ErrnoException).code);
      if (!isHeld || performance.now() > end) throw error;
    }
    // Blocks the process, because callers rely on the file having been moved when this returns.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
  }
}
