import { dataFolder } from "../support/data-folder.js";
import assert from "node:assert/strict";
import { mkdirSync, readdirSync, readFileSync, statSync, symlinkSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { writeFileAtomic } from "../../app/main/atomic-file.js";

const skip = process.platform !== "linux" && "there is no /dev/full";

test("replaces a file as a whole, and creates its folder", () => {
  const file = path.join(dataFolder, "new", "folder", "file");
  writeFileAtomic(file, "a longer text");
  writeFileAtomic(file, Buffer.from("text"), { ownerOnly: true });
  assert.equal(readFileSync(file, "utf8"), "text");
  assert.deepEqual(readdirSync(path.dirname(file)), ["file"]);
  if (process.platform !== "win32") assert.equal(statSync(file).mode & 0o777, 0o600);
});

test("a failed replacement leaves no trace and throws the first error", () => {
  const folder = path.join(dataFolder, "failed");
  const target = path.join(folder, "target");
  mkdirSync(path.join(target, "full"), { recursive: true });
  assert.throws(() => writeFileAtomic(target, "text"), {
    syscall: "rename",
    message: /^The file can't be used right now\./,
  });
  assert.deepEqual(readdirSync(folder), ["target"]);
});

test("a full disk is an error for the user, with the system's code", { skip }, () => {
  const file = path.join(dataFolder, "file");
  symlinkSync("/dev/full", `${file}.${process.pid}.tmp`);
  assert.throws(() => writeFileAtomic(file, "text"), {
    code: "ENOSPC",
    message: "The disk is full. Free some space, and then try again.",
  });
});
