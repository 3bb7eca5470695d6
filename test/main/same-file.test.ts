/*
 * Checks `isSameFile` on a real hard link and a separate file, then on made-up file numbers that
 * are too large for a plain number.
 */
import assert from "node:assert/strict";
import fs, { linkSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import path from "node:path";
import { test } from "node:test";
import { isSameFile } from "../../app/main/same-file.js";
import { temporaryFolder } from "../support/temporary-folder.js";

test("recognises one file by two paths, and tells files with large numbers apart", (t) => {
  const folder = temporaryFolder();
  const [file, link, other] = ["file", "link", "other"].map((name) => path.join(folder, name));
  writeFileSync(file!, "");
  linkSync(file!, link!);
  writeFileSync(other!, "");
  assert.equal(isSameFile(file!, link!), true);
  assert.equal(isSameFile(file!, other!), false);
  assert.throws(() => isSameFile(file!, path.join(folder, "missing")), { code: "ENOENT" });

  const { mock } = t.mock.method(fs, "statSync", (target: string, options?: fs.StatOptions) => {
    // As a number, 2^53 + 1 rounds to 2^53, so the two files look alike unless `statSync` is asked
    // for bigints.
    const ino = 2n ** 53n + (target === file ? 0n : 1n);
    return options?.bigint ? { dev: 1n, ino } : { dev: 1, ino: Number(ino) };
  });
  // Carries the mock over to named imports of `statSync`, which would otherwise keep the real
  // function; the cleanup repeats it after restoring.
  syncBuiltinESMExports();
  t.after(() => {
    mock.restore();
    syncBuiltinESMExports();
  });
  assert.equal(isSameFile(file!, other!), false);
});
