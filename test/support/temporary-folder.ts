// A folder for a test's files that outlives every program that still writes into it.
import { mkdtempSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";

/** Removed when the test's process exits: programs that a test started may end only after its clean-up began. */
export function temporaryFolder(): string {
  const folder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-test-"));
  process.on("exit", () => rmSync(folder, { recursive: true, force: true, maxRetries: 50 }));
  return folder;
}
