import assert from "node:assert/strict";
import fs, {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import os from "node:os";
import path from "node:path";
import { type TestContext, test } from "node:test";
import {
  buildForArch,
  LEGACY_MANAGED_FILES,
  machoArchitectures,
  MANIFEST,
  sha256,
  stageRuntime,
  writeBuildManifest,
} from "../../../../app/main/zano/install/macos.js";

const PROGRAM = "MacOS/simplewallet";
const FILES = [PROGRAM, "MacOS/zanod"];

function temporaryFolder(t: TestContext): string {
  const folder = mkdtempSync(path.join(os.tmpdir(), "zano-macos-"));
  t.after(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

function write(folder: string, name: string, content: string | Buffer): void {
  mkdirSync(path.dirname(path.join(folder, name)), { recursive: true });
  writeFileSync(path.join(folder, name), content);
}

const numbers = (...values: number[]) => {
  const buffer = Buffer.alloc(values.length * 4);
  values.forEach((value, i) => buffer.writeUInt32BE(value, i * 4));
  return buffer;
};
/** A program for Apple's processors, judging by its header. */
const arm64Program = (text: string) =>
  Buffer.concat([numbers(0xcffaedfe, 0x0c000001), Buffer.from(text)]);

/** A payload with the pinned digests, and an empty runtime folder. */
function prepare(t: TestContext) {
  const folder = temporaryFolder(t);
  const source = path.join(folder, "payload/Contents");
  const runtime = path.join(folder, "runtime");
  for (const name of FILES) write(source, name, arm64Program(name));
  const build = buildForArch("arm64");
  const pinned = build.files;
  build.files = Object.fromEntries(FILES.map((name) => [name, sha256(path.join(source, name))]));
  t.after(() => (build.files = pinned));
  const contents = path.join(runtime, "Contents");
  return {
    source,
    runtime,
    contents,
    read: (name: string) => readFileSync(path.join(contents, name)),
  };
}

test("the header names the processors of a program", (t) => {
  const file = path.join(temporaryFolder(t), "program");
  const cases: [Buffer, string[]][] = [
    [numbers(0xcffaedfe, 0x0c000001), ["arm64"]],
    [numbers(0xfeedfacf, 0x01000007), ["x64"]],
    [numbers(0xfeedface, 7), ["cpu-7"]],
    [numbers(0xcafebabe, 2, 0x0100000c, 0, 0, 0, 0, 0x01000007, 0, 0, 0, 0), ["arm64", "x64"]],
    [numbers(0xcafebabf, 1, 0x01000007, 0, 0, 0, 0, 0, 0, 0), ["x64"]],
    [numbers(0xcffaedfe), []],
    [numbers(0x7f454c46, 2), []],
  ];
  for (const [content, architectures] of cases) {
    writeFileSync(file, content);
    assert.deepEqual(machoArchitectures(file), architectures);
  }
  for (const count of [0, 10]) {
    writeFileSync(file, Buffer.concat([numbers(0xcafebabe, count), Buffer.alloc(56)]));
    assert.throws(() => machoArchitectures(file), /Invalid Mach-O header/);
  }
});

test("stages a payload once, and never under a running wallet", (t) => {
  const { source, runtime, contents, read } = prepare(t);
  stageRuntime(source, runtime, "arm64");
  assert.deepEqual(read(PROGRAM), readFileSync(path.join(source, PROGRAM)));
  assert.equal(lstatSync(path.join(contents, PROGRAM)).mode & 0o777, 0o755);
  const { version, revision } = buildForArch("arm64");
  assert.equal(
    read(MANIFEST).toString(),
    `${JSON.stringify({ arch: "arm64", version, revision })}\n`,
  );

  const { ino } = lstatSync(contents);
  stageRuntime(source, runtime, "arm64", { running: true });
  assert.equal(lstatSync(contents).ino, ino);
  writeFileSync(path.join(contents, PROGRAM), "damaged");
  const stage = () => stageRuntime(source, runtime, "arm64", { running: true });
  assert.throws(stage, /Stop the Zano backend/);
  assert.equal(read(PROGRAM).toString(), "damaged");
  assert.deepEqual(readdirSync(runtime), ["Contents"]);
});

test("a new payload replaces the old files and keeps the user's", (t) => {
  const { source, runtime, contents, read } = prepare(t);
  write(contents, PROGRAM, "old");
  write(contents, "MacOS/simplewallet.log", "log");
  write(contents, "backup/my.zan", "wallet");
  symlinkSync("my.zan", path.join(contents, "backup/link"));
  write(contents, LEGACY_MANAGED_FILES[0]!, "old library");
  stageRuntime(source, runtime, "arm64");
  assert.equal(read("MacOS/simplewallet.log").toString(), "log");
  assert.equal(read("backup/link").toString(), "wallet");
  assert.ok(lstatSync(path.join(contents, "backup/link")).isSymbolicLink());
  assert.ok(!existsSync(path.join(contents, "Frameworks")));
  assert.notEqual(read(PROGRAM).toString(), "old");
});

test("refuses anything but the pinned build", (t) => {
  const { source, runtime } = prepare(t);
  const stage =
    (arch = "arm64") =>
    () =>
      stageRuntime(source, runtime, arch);
  assert.throws(stage("mips"), /Unsupported Zano macOS architecture: mips/);
  assert.throws(stage("x64"), /requires a x64 macOS binary/);
  write(source, PROGRAM, arm64Program("changed"));
  assert.throws(stage(), /Unrecognized or corrupt Zano arm64 payload: MacOS\/simplewallet/);
  renameSync(path.join(source, PROGRAM), path.join(source, "real"));
  symlinkSync("../real", path.join(source, PROGRAM));
  assert.throws(stage(), /must contain regular files/);
  mkdirSync(path.join(source, "Frameworks"));
  assert.throws(stage(), /must not include legacy Frameworks/);
  assert.ok(!existsSync(runtime));
});

test("signing may change the bytes of a bundle that names the pinned build", (t) => {
  const { source, runtime, read } = prepare(t);
  write(source, PROGRAM, arm64Program("signed"));
  const stage = () => stageRuntime(source, runtime, "arm64", { signedBundle: true });
  assert.throws(stage, /Unrecognized or corrupt/);
  writeBuildManifest(source, "arm64");
  stage();
  assert.deepEqual(read(PROGRAM), arm64Program("signed"));
  assert.throws(() => stageRuntime(source, runtime, "arm64"), /Unrecognized or corrupt/);
});

test("leaves a link alone that is in place of the runtime or of its folders", (t) => {
  const { source, runtime, contents } = prepare(t);
  const elsewhere = path.join(runtime, "elsewhere");
  mkdirSync(elsewhere, { recursive: true });
  symlinkSync(elsewhere, contents);
  assert.throws(() => stageRuntime(source, runtime, "arm64"), /linked Zano runtime: /);
  rmSync(contents);
  mkdirSync(contents);
  symlinkSync(elsewhere, path.join(contents, "MacOS"));
  assert.throws(() => stageRuntime(source, runtime, "arm64"), /linked Zano runtime directory/);
  assert.deepEqual(readdirSync(runtime).sort(), ["Contents", "elsewhere"]);
  assert.deepEqual(readdirSync(elsewhere), []);
});

test("the old runtime comes back when the new one can't take its place", (t) => {
  const { source, runtime, contents, read } = prepare(t);
  write(contents, PROGRAM, "old");
  const rename = fs.renameSync;
  const failing = new Set(["Contents"]);
  t.mock.method(fs, "renameSync", (from: string, to: string) => {
    const name = path.relative(runtime, from).split(path.sep)[1];
    if (name && failing.has(name)) throw new Error(`can't move ${name}`);
    rename(from, to);
  });
  syncBuiltinESMExports();
  t.after(() => {
    t.mock.restoreAll();
    syncBuiltinESMExports();
  });
  const stage = () => stageRuntime(source, runtime, "arm64");
  assert.throws(stage, /can't move Contents/);
  assert.equal(read(PROGRAM).toString(), "old");
  assert.deepEqual(readdirSync(runtime), ["Contents"]);

  failing.add("previous");
  assert.throws(stage, /can't move/);
  const [left] = readdirSync(runtime);
  assert.equal(readFileSync(path.join(runtime, left!, "previous", PROGRAM), "utf8"), "old");
});
