import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { TestContext } from "node:test";
import { windowsProgram } from "../../app/shell/index.js";
import { temporaryFolder } from "./temporary-folder.js";

/** Installs shell commands as Windows' own programs. None of them is on the search path. */
export function installWindowsPrograms(t: TestContext, commands: Record<string, string>): void {
  process.env.SystemRoot = temporaryFolder();
  t.after(() => delete process.env.SystemRoot);
  for (const [name, command] of Object.entries(commands)) {
    const file = windowsProgram(name);
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, `#!/bin/sh\n${command}\n`, { mode: 0o755 });
  }
}
