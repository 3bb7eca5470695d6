// A folder for a test's files that outlives every program that still writes into it.
import { mkdtempSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";

const MAX_TRIES = 20;

/** Removed when the test's process exits: programs that a test started may end only after its clean-up began. */
export function temporaryFolder(): string {
  const folder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-test-"));
  process.on("exit", () => remove(folder));
  return folder;
}

/** One call never removes what is added to a folder after it has listed that, however often it retries. */
function remove(folder: string): void {
  for (let tries = 1; ; tries++) {
    try {
      return rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
    } catch (error) {
      if (tries === MAX_TRIES) throw error;
    }
  }
}
