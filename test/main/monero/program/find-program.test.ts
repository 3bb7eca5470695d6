/*
 * Checks how the wallet program is found and copied into the runtime folder of the application,
 * from which it's then used. Small text files play the program and its libraries, since nothing
 * here is run. The tests share the one runtime folder, so a copy from one test is still there when
 * the next begins.
 */
import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { getUserDataPaths } from "../../../../app/main/config/folders.js";
import {
  moneroWalletRpcCandidates,
  resolveMoneroWalletRpcPath,
} from "../../../../app/main/monero/program/find-program.js";
import { desktop } from "../../../../app/shell/index.js";

const SYSTEM_PROGRAM = "/usr/bin/monero-wallet-rpc";

const { moneroRuntimeDir, moneroRuntimePath } = getUserDataPaths();

function createSource(files: string[]): { folder: string; program: string } {
  const folder = mkdtempSync(path.join(dataFolder, "source-"));
  for (const file of files) {
    mkdirSync(path.dirname(path.join(folder, file)), { recursive: true });
    writeFileSync(path.join(folder, file), file);
  }
  return { folder, program: path.join(folder, "monero-wallet-rpc") };
}

test("copies only the program and its libraries from the folder of a chosen program", () => {
  const files = ["libboost.so.1", "libz.so", "monero-wallet-rpc"];
  // The last three files must stay behind: a text, another program, and a library in a subfolder.
  const { folder, program } = createSource([...files, "notes.txt", "monerod", "sub/libx.so"]);
  // The choice may name the program itself or its folder. The runtime folder is emptied each time,
  // so that the second round can't pass with the copy of the first.
  for (const override of [program, folder]) {
    rmSync(moneroRuntimeDir, { recursive: true, force: true });
    assert.equal(resolveMoneroWalletRpcPath(override), moneroRuntimePath);
    assert.deepEqual(readdirSync(moneroRuntimeDir).sort(), files);
    // The source was written without the right to execute, so the copy must be given it.
    assert.equal(statSync(moneroRuntimePath).mode & 0o777, 0o755);
    assert.deepEqual(moneroWalletRpcCandidates(override).slice(0, 2), [moneroRuntimePath, program]);
  }
});

test("copies a program again only when it has changed", () => {
  const { program } = createSource(["monero-wallet-rpc"]);
  // utimesSync() takes seconds: 4 ms becomes 1,000,000,000.004.
  const age = (ms: number) => utimesSync(program, 1e9, 1e9 + ms / 1000);
  const copyIsNew = () => {
    // A renewed copy is recognised by its inode number, as the file is replaced and not
    // overwritten. Without an earlier copy this is undefined, which counts as new.
    const before = statSync(moneroRuntimePath, { throwIfNoEntry: false })?.ino;
    resolveMoneroWalletRpcPath(program);
    return statSync(moneroRuntimePath).ino !== before;
  };
  age(0);
  assert.equal(copyIsNew(), true);
  assert.equal(copyIsNew(), false);
  // A difference of 4 ms is tolerated, one of 6 ms is not. No copy is made at 4, so the 6 below is
  // still measured from 0.
  age(4);
  assert.equal(copyIsNew(), false);
  age(6);
  assert.equal(copyIsNew(), true);
  writeFileSync(program, "longer than it was");
  // Writing changed the time, so it's set back to that of the last copy. Only the size differs
  // now.
  age(6);
  assert.equal(copyIsNew(), true);
  assert.equal(readFileSync(moneroRuntimePath, "utf8"), "longer than it was");
});

test("keeps using the copy when its source is gone", () => {
  const { folder, program } = createSource(["monero-wallet-rpc"]);
  resolveMoneroWalletRpcPath(program);
  rmSync(folder, { recursive: true });
  assert.equal(resolveMoneroWalletRpcPath(program), moneroRuntimePath);
});

test(
  "a development run uses the system's program if there is none in build/vendor",
  { skip: !existsSync(SYSTEM_PROGRAM) },
  (t) => {
    const application = mkdtempSync(path.join(dataFolder, "application-"));
    // Bound before the method is mocked, so that other folders are still answered by the real one.
    const getFolder = desktop.getFolder.bind(desktop);
    t.mock.method(desktop, "getFolder", (name: Parameters<typeof getFolder>[0]) =>
      name === "application" || name === "resources" ? application : getFolder(name),
    );
    // The first candidate is the copy in the runtime folder, which isn't of interest here.
    const sources = () => moneroWalletRpcCandidates("").slice(1);
    assert.deepEqual(sources(), [SYSTEM_PROGRAM]);

    const program = path.join(application, "build/vendor/monero-linux/monero-wallet-rpc");
    mkdirSync(path.dirname(program), { recursive: true });
    writeFileSync(program, "");
    assert.deepEqual(sources(), [program, SYSTEM_PROGRAM]);
  },
);
