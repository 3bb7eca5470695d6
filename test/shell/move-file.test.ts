/*
 * Checks how moveFile copes with a rename that the system refuses, by putting a mocked renameSync
 * and a chosen process.platform in place before the call. A short hold has to end in a finished
 * move, an endless one in the system's own error. The tests share two paths in dataFolder, and
 * holdFile rewrites both files at the start of each test.
 */
import { dataFolder } from "../support/data-folder.js";
import assert from "node:assert/strict";
import fs, { existsSync, readFileSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import path from "node:path";
import { type TestContext, test } from "node:test";
import { moveFile } from "../../app/shell/move-file.js";

const from = path.join(dataFolder, "new");
const to = path.join(dataFolder, "file");

/** Simulates a program that has the file open for a while, which makes the system refuse to rename it. */
function holdFile(t: TestContext, platform: string, code: string, durationMs: number) {
  writeFileSync(from, "new");
  writeFileSync(to, "old");
  const system = Object.getOwnPropertyDescriptor(process, "platform")!;
  const rename = fs.renameSync;
  const start = performance.now();
  // Refuses until more than durationMs has passed and then really renames, so Infinity means that
  // the file is never released.
  const { mock } = t.mock.method(fs, "renameSync", (...paths: Parameters<typeof rename>) => {
    if (performance.now() - start > durationMs) return rename(...paths);
    throw Object.assign(new Error("held"), { code });
  });
  Object.defineProperty(process, "platform", { ...system, value: platform });
  // Named imports of a built-in module don't follow a changed property by themselves; without
  // this, code that imports renameSync by name would still get the real one.
  syncBuiltinESMExports();
  t.after(() => {
    Object.defineProperty(process, "platform", system);
    mock.restore();
    syncBuiltinESMExports();
  });
  return mock;
}

for (const code of ["EPERM", "EACCES", "EBUSY"]) {
  test(`on Windows, replaces a file that is in use for a moment (${code})`, (t) => {
    holdFile(t, "win32", code, 200);
    moveFile(from, to);
    assert.equal(readFileSync(to, "utf8"), "new");
    assert.equal(existsSync(from), false);
  });
}

test("throws if a file stays in use, and keeps both files", (t) => {
  holdFile(t, "win32", "EPERM", Infinity);
  assert.throws(() => moveFile(from, to), { code: "EPERM" });
  assert.deepEqual(
    [from, to].map((file) => readFileSync(file, "utf8")),
    ["new", "old"],
  );
});

for (const [platform, code] of [
  ["linux", "EACCES"],
  ["linux", "EBUSY"],
  ["darwin", "EPERM"],
  ["win32", "ENOENT"],
] as const) {
  test(`throws ${code} right away on ${platform}`, (t) => {
    const rename = holdFile(t, platform, code, Infinity);
    assert.throws(() => moveFile(from, to), { code });
    // A single call shows that the error wasn't retried.
    assert.equal(rename.callCount(), 1);
  });
}
