/*
 * Checks that a wallet program can be updated while its old copy still runs on Windows, and that
 * old copies are removed later. `simulateWindows` patches the file functions and the platform, and
 * the test marks files as running through the set that it returns. Each `resolve` has to provide
 * the new content despite the held files.
 */
import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import fs, { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import path from "node:path";
import { type TestContext, test } from "node:test";
import { resolveMoneroWalletRpcPath } from "../../../app/main/monero/program/find-program.js";
import { resolveSimplewalletExePath } from "../../../app/main/zano/install/find-program.js";

/** Simulates Windows, which neither replaces nor deletes the file of a running program. Returns those files' inodes. */
function simulateWindows(t: TestContext): Set<number> {
  // Holds inodes and not paths, because a file that is moved aside keeps its inode and so stays
  // held under its new name.
  const running = new Set<number>();
  const refuseIfRunning = (file: fs.PathLike) => {
    const stats = fs.statSync(file, { throwIfNoEntry: false });
    if (stats && running.has(stats.ino)) throw Object.assign(new Error("held"), { code: "EPERM" });
  };
  // Copies of the real functions, taken before the mocks replace them. Calling `fs.renameSync`
  // inside its own mock would never end.
  const { renameSync, unlinkSync } = fs;
  t.mock.method(fs, "renameSync", (from: fs.PathLike, to: fs.PathLike) => {
    refuseIfRunning(to);
    renameSync(from, to);
  });
  t.mock.method(fs, "unlinkSync", (file: fs.PathLike) => {
    refuseIfRunning(file);
    unlinkSync(file);
  });
  // Passes the mocks on to modules that import these functions by name; the cleanup repeats it
  // after restoring them.
  syncBuiltinESMExports();
  const platform = Object.getOwnPropertyDescriptor(process, "platform")!;
  Object.defineProperty(process, "platform", { ...platform, value: "win32" });
  t.after(() => {
    Object.defineProperty(process, "platform", platform);
    t.mock.restoreAll();
    syncBuiltinESMExports();
  });
  return running;
}

for (const [name, resolve] of [
  ["simplewallet.exe", resolveSimplewalletExePath],
  ["monero-wallet-rpc.exe", resolveMoneroWalletRpcPath],
] as const) {
  test(`on Windows, ${name} is updated while the old one runs, which a later start deletes`, (t) => {
    const running = simulateWindows(t);
    const source = path.join(dataFolder, "update", name);
    mkdirSync(path.dirname(source), { recursive: true });
    const update = (comment: string) => {
      // The comment changes both the content and the length of the script, so each update differs
      // from the copy made before.
      writeFileSync(source, `#!/bin/sh\necho "Zano simplewallet v2.2.3.603[ab]" # ${comment}\n`);
      const program = resolve(source)!;
      assert.match(readFileSync(program, "utf8"), new RegExp(comment));
      return program;
    };
    const program = update("first");
    const countFiles = () => readdirSync(path.dirname(program)).length;
    for (const comment of ["the second", "now the third"]) {
      // Marks the file now at that path as running, just before the update that has to make way
      // for a new one.
      running.add(fs.statSync(program).ino);
      update(comment);
    }
    // The current program and the two that were held. Once nothing is held, the next `resolve`
    // deletes both old files even though the source hasn't changed.
    assert.equal(countFiles(), 3);
    running.clear();
    resolve(source);
    assert.equal(countFiles(), 1);
  });
}
