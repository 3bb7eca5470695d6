import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import {
  chmodSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { beforeEach, test } from "node:test";
import { getUserDataPaths } from "../../../../app/main/config/folders.js";
import {
  resolveSimplewalletExePath,
  simplewalletExeCandidates,
  simplewalletSourceRoots,
} from "../../../../app/main/zano/install/find-program.js";
import { desktop } from "../../../../app/shell/index.js";

const application = path.join(dataFolder, "application");
const resources = path.join(application, "resources");
const getFolder = desktop.getFolder.bind(desktop);
desktop.getFolder = (name) =>
  name === "application" || name === "resources" ? application : getFolder(name);
const { simplewalletRuntimeDir, simplewalletRuntimePath } = getUserDataPaths();

function addProgram(folder: string, { build = 603, comment = "" } = {}): string {
  mkdirSync(folder, { recursive: true });
  const file = path.join(folder, "simplewallet");
  writeFileSync(file, `#!/bin/sh\n# ${comment}\necho "Zano simplewallet v2.2.3.${build}[ab]"\n`);
  return file;
}

const runs = () => readFileSync(simplewalletRuntimePath, "utf8");

beforeEach(() => {
  rmSync(application, { recursive: true, force: true });
  rmSync(simplewalletRuntimeDir, { recursive: true, force: true });
});

test("copies the first program found with its libraries, and only when it is newer", () => {
  assert.equal(resolveSimplewalletExePath(""), null);
  const source = addProgram(path.join(resources, "simplewallet-linux"), { comment: "one" });
  for (const name of ["libz.so.1", "notes.txt"]) {
    writeFileSync(path.join(path.dirname(source), name), name);
  }
  assert.equal(resolveSimplewalletExePath(""), simplewalletRuntimePath);
  assert.ok(statSync(simplewalletRuntimePath).mode & 0o100);
  assert.equal(readFileSync(path.join(simplewalletRuntimeDir, "libz.so.1"), "utf8"), "libz.so.1");
  assert.throws(() => statSync(path.join(simplewalletRuntimeDir, "notes.txt")));

  const { ino } = statSync(simplewalletRuntimePath);
  addProgram(path.dirname(source), { comment: "two" });
  utimesSync(source, 1, 1);
  resolveSimplewalletExePath("");
  assert.equal(statSync(simplewalletRuntimePath).ino, ino);
  utimesSync(source, new Date(), new Date(Date.now() + 5000));
  resolveSimplewalletExePath("");
  assert.match(runs(), /two/);

  const chosen = addProgram(path.join(dataFolder, "chosen"), { comment: "the user's" });
  resolveSimplewalletExePath(chosen);
  assert.match(runs(), /the user's/);
  // The copy stays usable without its source.
  rmSync(application, { recursive: true });
  chmodSync(simplewalletRuntimePath, 0o644);
  assert.equal(resolveSimplewalletExePath(""), simplewalletRuntimePath);
  assert.ok(statSync(simplewalletRuntimePath).mode & 0o100);
});

test("refuses a program that is too old for the network", () => {
  const old = addProgram(path.join(dataFolder, "old"), { build: 602 });
  assert.throws(() => resolveSimplewalletExePath(old), /needs v2\.2\.3\.603 or newer/);
});

test("searches the resources four folders deep, and never takes the copy as a source", () => {
  const deep = path.join(resources, "a", "b", "c", "d");
  addProgram(deep);
  addProgram(path.join(resources, "a", "b"));
  addProgram(path.join(deep, "e"));
  addProgram(simplewalletRuntimeDir);
  assert.deepEqual(simplewalletSourceRoots(simplewalletRuntimePath), [
    path.join(application, "build/vendor/simplewallet-linux"),
    path.join(resources, "simplewallet-linux"),
    resources,
    path.join(resources, "a", "b"),
    deep,
  ]);
  assert.deepEqual(simplewalletExeCandidates("").at(0), simplewalletRuntimePath);
});

test("on macOS a chosen program must lie in a prepared bundle, which is then the only source", (t) => {
  const platform = Object.getOwnPropertyDescriptor(process, "platform")!;
  t.after(() => Object.defineProperty(process, "platform", platform));
  Object.defineProperty(process, "platform", { value: "darwin" });
  const contents = path.join(dataFolder, "Contents");
  const prepared = addProgram(path.join(contents, "MacOS"));
  assert.deepEqual(simplewalletSourceRoots(prepared), [contents]);
  const loose = addProgram(path.join(dataFolder, "MacOS"));
  assert.throws(() => simplewalletSourceRoots(loose), /^Error: Select simplewallet inside/);
  assert.throws(() => resolveSimplewalletExePath("/gone"), /no longer exists/);
});
