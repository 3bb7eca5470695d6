// Import this before any module of the main process: it gives the test a data folder of its own.
import { mkdtempSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";

export const dataFolder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-test-"));
process.env.ZUDERUD_EVIDUV_DATA = dataFolder;
process.on("exit", () => rmSync(dataFolder, { recursive: true, force: true }));
