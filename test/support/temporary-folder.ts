// A folder for a test's files that outlives everything that still writes into it.
import { mkdtempSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";

/** Goes with the test's process: the programs that a test starts end after its own clean-up began. */
export function temporaryFolder(): string {
  const folder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-test-"));
  process.on("exit", () => rmSync(folder, { recursive: true, force: true, maxRetries: 50 }));
  return folder;
}
