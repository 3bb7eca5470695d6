import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { cpSync, realpathSync, writeFileSync } from "node:fs";
import path from "node:path";
import test from "node:test";
import { temporaryFolder } from "../support/temporary-folder.ts";

test("a fresh clone's commands reach the installation of packages without any package", () => {
  const clone = realpathSync(temporaryFolder());
  const scripts = path.join(clone, "scripts");
  cpSync(path.resolve(import.meta.dirname, "../../scripts"), scripts, { recursive: true });
  writeFileSync(
    path.join(scripts, "setup.mjs"),
    'export const setup = () => { console.log("installs"); process.exit(); };',
  );
  for (const name of ["start", "test", "sandbox", "package", "bench"]) {
    const { stdout, stderr } = spawnSync(process.execPath, [path.join(scripts, `${name}.mjs`)], {
      encoding: "utf8",
    });
    assert.equal(stdout, "installs\n", `${name}: ${stderr}`);
  }
});
