/*
 * Copies only the scripts folder and package.json into a temporary folder and runs the commands
 * there as real Node processes, so an import of a package or of another folder of the repository
 * fails. One test replaces setup.mjs in the copy with a stub and expects its output; the other
 * keeps the real scripts and fakes an old Node.
 */
import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { cpSync, realpathSync, writeFileSync } from "node:fs";
import path from "node:path";
import test from "node:test";
import { temporaryFolder } from "../support/temporary-folder.ts";

const COMMANDS = ["start", "test", "sandbox", "package", "bench"];

function clone(): string {
  const folder = realpathSync(temporaryFolder());
  for (const name of ["scripts", "package.json"]) {
    const source = path.resolve(import.meta.dirname, "../..", name);
    cpSync(source, path.join(folder, name), { recursive: true });
  }
  return path.join(folder, "scripts");
}

test("a fresh clone's commands reach the installation of packages without any package", () => {
  const scripts = clone();
  writeFileSync(
    path.join(scripts, "setup.mjs"),
    'export const setup = () => { console.log("installs"); process.exit(); };',
  );
  for (const name of COMMANDS) {
    const { stdout, stderr } = spawnSync(process.execPath, [path.join(scripts, `${name}.mjs`)], {
      encoding: "utf8",
    });
    // The exact comparison also fails if a command prints anything before it calls setup. An
    // import that can't be resolved shows up in stderr, hence the message.
    assert.equal(stdout, "installs\n", `${name}: ${stderr}`);
  }
});

test("every command says so if the installed Node is too old", () => {
  const scripts = clone();
  // The entries of process.versions are read-only, so the whole property is replaced by a changed
  // copy. With --import this runs before the command's own modules.
  const pretend = `
    const versions = { ...process.versions, node: "18.19.1" };
    Object.defineProperty(process, "versions", { value: versions });`;
  const args = ["--import", `data:text/javascript,${encodeURIComponent(pretend)}`];
  for (const name of COMMANDS) {
    const { status, stderr } = spawnSync(
      process.execPath,
      [...args, path.join(scripts, `${name}.mjs`)],
      { encoding: "utf8" },
    );
    assert.equal(status, 1);
    assert.match(stderr, /^This needs Node\.js 20\.19 or newer\. Yours is 18\.19\.1\./, name);
  }
});
