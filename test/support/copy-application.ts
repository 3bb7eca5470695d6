import { cpSync, symlinkSync } from "node:fs";
import path from "node:path";
import { temporaryFolder } from "./temporary-folder.js";

/** A copy of the built application that a test may break. */
export function copyApplication(folder = temporaryFolder()): string {
  const copy = path.join(folder, "application");
  cpSync("dist/app", path.join(copy, "app"), { recursive: true });
  cpSync("package.json", path.join(copy, "package.json"));
  symlinkSync(path.resolve("node_modules"), path.join(copy, "node_modules"), "junction");
  return copy;
}
