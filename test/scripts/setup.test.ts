/*
 * Runs the real setup script in a prepared clone and judges it by two traces: the output of a fake
 * npm, and the link below build/vendor. Each setup is a process of its own whose PATH holds only
 * the clone's bin folder, so the real npm isn't found. The clone starts out as if built, which
 * leaves the installation of packages and the handling of the link to be observed.
 */
import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { temporaryFolder } from "../support/temporary-folder.js";

const REPOSITORY = path.resolve(import.meta.dirname, "../..");
/**
 * With this time the build's marker stays newer than the files that the tests write after it.
 */
const IN_AN_HOUR = new Date(Date.now() + 3_600_000);
const SYSTEM_PROGRAM = "/usr/bin/monero-wallet-rpc";

/** A clone that is built already. Its `npm` only says that it was started. */
function createClone() {
  const root = temporaryFolder();
  const write = (file: string, text: string) => {
    mkdirSync(path.dirname(path.join(root, file)), { recursive: true });
    writeFileSync(path.join(root, file), text, { mode: 0o755 });
  };
  for (const name of ["scripts", "package.json"]) {
    cpSync(path.join(REPOSITORY, name), path.join(root, name), { recursive: true });
  }
  write("package-lock.json", '{ "packages": {} }');
  write("app/main.ts", "");
  // This answers true regardless of which browsers the computer has.
  write("dist/app/shell/find-browser.js", "export const findBrowser = () => true;");
  write("bin/npm", "#!/bin/sh\necho npm $1");
  write("dist/.built", "");
  utimesSync(path.join(root, "dist/.built"), IN_AN_HOUR, IN_AN_HOUR);

  // The status is checked before the output is returned, because a setup that failed early would
  // otherwise look like one that needed no installation.
  function setUp(): string {
    const script = 'import { setup } from "./scripts/setup.mjs"; await setup();';
    const { stdout, stderr, status } = spawnSync(
      process.execPath,
      ["--input-type=module", "--eval", script],
      { cwd: root, encoding: "utf8", env: { PATH: path.join(root, "bin") } },
    );
    assert.equal(status, 0, stderr);
    return stdout;
  }
  return { root, write, setUp };
}

test("installs packages only if npm hasn't installed those of the lock file", () => {
  const { write, setUp } = createClone();
  const [first, second] = [{ integrity: "sha512-1" }, { integrity: "sha512-2" }];
  const forOtherSystem = { integrity: "sha512-3", optional: true };
  // The project's own entry is in the lock file but in none of the lists below, so its absence
  // mustn't cause an installation.
  const locked = { "": { name: "wallet" }, first, second, forOtherSystem };
  write("package-lock.json", JSON.stringify({ packages: locked }));
  assert.match(setUp(), /npm ci/, "before any installation");

  // An optional package may be absent, but if it is there, its hash has to match: the last case
  // gives it that of first. In the fourth case the names are complete and only the hash of second
  // is wrong.
  for (const [installed, isCurrent] of [
    [{ first, second }, true],
    [{ first, second, forOtherSystem }, true],
    [{ first }, false],
    [{ first, second: first }, false],
    [{ first, second, forOtherSystem: first }, false],
  ] as const) {
    write("node_modules/.package-lock.json", JSON.stringify({ packages: installed }));
    assert.equal(!setUp().includes("npm ci"), isCurrent, JSON.stringify(installed));
  }
});

test(
  "a program copied into build/vendor can't overwrite the system's",
  { skip: !existsSync(SYSTEM_PROGRAM) },
  () => {
    const { root, setUp } = createClone();
    const folder = path.join(root, "build/vendor/monero-linux");
    const program = path.join(folder, "monero-wallet-rpc");
    // lstat looks at the link itself, so a link whose target is gone would count as well.
    const isThere = () => Boolean(lstatSync(program, { throwIfNoEntry: false }));
    setUp();
    assert.equal(isThere(), false);

    mkdirSync(folder, { recursive: true });
    // Writing to this path would go through the link and change the system's program, so setup has
    // to remove it.
    symlinkSync(SYSTEM_PROGRAM, program);
    setUp();
    assert.equal(isThere(), false, "a link from an earlier version");

    // Node's own program serves as a target that isn't the system's wallet program, and such a
    // link stays.
    symlinkSync(process.execPath, program);
    setUp();
    assert.equal(isThere(), true, "the user's own link");
  },
);
