/*
 * Makes both wallet programs fail to start in the ways an operating system can refuse a file, and
 * checks that the error names the folder to allow. `createSource` writes a shell script outside
 * the application's folders, a start or `resolve` puts a copy at `copy`, and `advice` gives the
 * full message expected for that copy. `PROGRAMS` lets the same tests run for both programs. The
 * tests share the data folder, `desktop` and the patched built-in modules, so each change has to
 * be undone before the next step or test relies on the normal behaviour.
 */
import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import childProcess, { execFileSync } from "node:child_process";
import fs, { existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import path from "node:path";
import { type TestContext, test } from "node:test";
import { setConfig } from "../../../app/main/config/config.js";
import { getUserDataPaths } from "../../../app/main/config/folders.js";
import { resolveMoneroWalletRpcPath } from "../../../app/main/monero/program/find-program.js";
import { startMoneroWalletRpc } from "../../../app/main/monero/program/start.js";
import { getMoneroState } from "../../../app/main/monero/state.js";
import { resolveSimplewalletExePath } from "../../../app/main/zano/install/find-program.js";
import { runOneShot } from "../../../app/main/zano/one-shot.js";
import { desktop } from "../../../app/shell/index.js";

// The real folders may hold wallet programs.
const application = path.join(dataFolder, "application");
/**
 * Bound before the replacement below, which still passes every other folder name on to it.
 */
const getFolder = desktop.getFolder.bind(desktop);
desktop.getFolder = (name) =>
  name === "application" || name === "resources" ? application : getFolder(name);
/**
 * Has to come after `getFolder` is replaced, so that no path is worked out from the real folders.
 */
const { moneroRuntimePath, simplewalletRuntimePath } = getUserDataPaths();
const BANNER = 'echo "Zano simplewallet v2.2.3.603[ab]"';

/** A program in a folder that isn't the application's. */
function createSource(name: string, script = BANNER): string {
  // The folder differs from that of the copy, so a message can show whether the source or the copy
  // was refused.
  const program = path.join(dataFolder, "download", name);
  mkdirSync(path.dirname(program), { recursive: true });
  writeFileSync(program, `#!/bin/sh\n${script}\n`);
  return program;
}

const startMonero = (walletRpcExePath: string) =>
  startMoneroWalletRpc({
    daemonAddress: "127.0.0.1:1",
    rpcBindIp: "127.0.0.1",
    walletDir: path.join(dataFolder, "wallets"),
    walletRpcExePath,
  });

/**
 * The path reaches `runOneShot` through the saved setting and not as an argument, so each call
 * replaces the program of the call before.
 */
function startZano(program: string) {
  setConfig({ simplewalletExePath: program });
  return runOneShot({ args: [], input: [] });
}

const PROGRAMS = [
  { copy: simplewalletRuntimePath, resolve: resolveSimplewalletExePath, start: startZano },
  { copy: moneroRuntimePath, resolve: resolveMoneroWalletRpcPath, start: startMonero },
];

/**
 * `assert.throws` and `assert.rejects` compare the whole message with this one. The program's own
 * folder comes first: `advice(copy, application)` expects "Allow the folders", the folder of
 * `copy`, "and", then `application`, while `advice(copy)` expects the singular.
 */
const advice = (program: string, ...others: string[]) => ({
  message: `The wallet program ${path.basename(program)} can't run. An antivirus program may have removed or blocked it, or this computer allows no programs in its folder. Allow the folder${others.length ? "s" : ""} ${[path.dirname(program), ...others].join(" and ")}, then try again.`,
});

/** Lets `method` fail for the files of a folder, as it does while an antivirus program guards them. */
function guard(t: TestContext, method: "readFileSync" | "chmodSync", folder: string, code: string) {
  // Taken before the mock is set, since files outside the folder must still be handled by the real
  // function.
  const original = fs[method] as (...args: unknown[]) => unknown;
  const { mock } = t.mock.method(fs, method, (file: unknown, ...rest: unknown[]) => {
    if (!String(file).startsWith(folder)) return original(file, ...rest);
    throw Object.assign(new Error(`${code}: refused`), { code, path: file, syscall: "open" });
  });
  // Modules that import `readFileSync` or `chmodSync` by name hold their own binding, which a
  // changed `fs` object doesn't reach until this call. The same is needed after restoring, or they
  // would keep failing.
  syncBuiltinESMExports();
  // The caller lifts the refusal in the middle of a test, to show that the next attempt isn't
  // spoilt by the failed one.
  return () => {
    mock.restore();
    syncBuiltinESMExports();
  };
}

for (const { copy, resolve, start } of PROGRAMS) {
  const name = path.basename(copy);

  test(`${name}: a folder that allows no programs is named, and works once it allows them`, async (t) => {
    const folder = path.dirname(copy);
    // Starts without a copy from an earlier test, so that the mount covers an empty folder and the
    // copy is made on it.
    rmSync(folder, { recursive: true, force: true });
    mkdirSync(folder, { recursive: true });
    try {
      // With `noexec` the folder still takes files and their permissions, and only running them is
      // refused. The failure therefore comes at the start of the program and not while copying.
      execFileSync("mount", ["-t", "tmpfs", "-o", "noexec", "tmpfs", folder], { stdio: "ignore" });
    } catch {
      return t.skip("only root can mount a folder");
    }
    // Registered only once the mount has succeeded, because `umount` would fail on a folder that
    // isn't mounted.
    t.after(() => execFileSync("umount", [folder]));
    const source = createSource(name, `${BANNER}; echo Failed to bind; exit 3`);
    await assert.rejects(start(source), advice(copy));
    // A remount changes the options and keeps the files, so the second start meets the copy that
    // was refused before.
    execFileSync("mount", ["-o", "remount,exec", folder]);
    // The program itself decides how this start ends.
    const outcome = await start(source).catch(({ message }: Error) => ({ message }));
    // A start may resolve with an object that holds the exit code 3, or reject with a message that
    // contains "exit 3". Either one proves that the script ran.
    assert.match(JSON.stringify(outcome), /"code":3|exit 3/);
  });

  test(`${name}: the folder of a file that can't be read or that vanishes is named`, (t) => {
    rmSync(path.dirname(copy), { recursive: true, force: true });
    const source = createSource(name);
    // The source can't be read, so its folder has to be allowed as well as that of the copy.
    const allowReading = guard(t, "readFileSync", path.dirname(source), "UNKNOWN");
    assert.throws(() => resolve(source), advice(copy, path.dirname(source)));
    allowReading();
    // `ENOENT` stands for a copy that is gone between being written and being made executable. The
    // source was readable, so only the folder of the copy is named.
    const keep = guard(t, "chmodSync", path.dirname(copy), "ENOENT");
    assert.throws(() => resolve(source), advice(copy));
    keep();
    assert.equal(resolve(source), copy);

    // In a packaged application the message also names the application's own folder. The flag is
    // shared by all tests here, hence the reset afterwards.
    Object.assign(desktop, { isPackaged: true });
    t.after(() => Object.assign(desktop, { isPackaged: false }));
    const release = guard(t, "chmodSync", path.dirname(copy), "EPERM");
    assert.throws(() => resolve(source), advice(copy, application));
    release();
  });

  test(`${name}: a program that is killed at once is taken for a blocked one, until it runs`, async () => {
    rmSync(path.dirname(copy), { recursive: true, force: true });
    // The script kills its own shell with a signal that can't be caught, until a file named
    // `allowed` exists. After that it prints its banner and exits with 3, so the same copy can
    // first look blocked and then run.
    const source = createSource(
      name,
      `[ -e "${dataFolder}/allowed" ] || kill -9 $$; ${BANNER}; exit 3`,
    );
    await assert.rejects(start(source), advice(copy));
    writeFileSync(path.join(dataFolder, "allowed"), "");
    const outcome = await start(source).catch(({ message }: Error) => ({ message }));
    assert.match(JSON.stringify(outcome), /"code":3|exit 3/);
    // The next program's test uses the same file name and must find its program blocked at first.
    rmSync(path.join(dataFolder, "allowed"));
  });
}

test("a start that Windows refuses is over, and names the folder", async (t) => {
  for (const { copy, start } of PROGRAMS) {
    const source = createSource(path.basename(copy));
    // The error is thrown by `spawn` itself and not sent as an `error` event, so a start has to
    // handle a failure before it has any child process.
    const { mock } = t.mock.method(childProcess, "spawn", () => {
      throw Object.assign(new Error("spawn UNKNOWN"), { code: "UNKNOWN", syscall: "spawn" });
    });
    syncBuiltinESMExports();
    await assert.rejects(start(source), advice(copy));
    mock.restore();
    syncBuiltinESMExports();
  }
  // Monero's start also records its failure in the shared state. A status other than "stopped"
  // would mean that the refused start still counts as going on.
  const { status, lastError } = getMoneroState();
  assert.deepEqual([status, lastError], ["stopped", advice(moneroRuntimePath).message]);
});

test("a missing program's folder exists and is named, so that a new copy can be allowed there", async (t) => {
  // A development run would find the system's program.
  Object.assign(desktop, { isPackaged: true });
  t.after(() => Object.assign(desktop, { isPackaged: false }));
  for (const { copy, start } of PROGRAMS) {
    // Without this, the check at the end couldn't tell a folder made by the failed start from one
    // that an earlier test left.
    rmSync(path.dirname(copy), { recursive: true, force: true });
    // The failure handler is the second argument of `then`, so it doesn't catch the error of
    // `assert.fail()`, and an unexpected success still fails the test.
    const { message } = await start("").then(
      () => assert.fail(),
      (error: Error) => error,
    );
    assert.ok(message.includes(`first allow the folder ${path.dirname(copy)} there.`), message);
    assert.ok(existsSync(path.dirname(copy)));
  }
});
