/*
 * Checks that a watch reports work only when a process has spent enough processor time since the
 * last look. The first test uses a real child that is busy on demand, and the second passes in
 * fixed readings.
 */
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { symlinkSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { createCpuWatch } from "../../../app/main/wallet-program/cpu-time.js";
import { temporaryFolder } from "../../support/temporary-folder.js";

/** Spends half a second of processor time for each line that it gets. */
const PROGRAM = `process.stdin.on("data", () => {
  const start = process.cpuUsage().user;
  while (process.cpuUsage().user - start < 500_000);
  console.log("done");
});
console.log("ready");`;

test("a program has worked when it has spent processor time, whatever its name", async (t) => {
  // Linux gives a process's name in parentheses, followed by its state and its parent. This name
  // imitates those fields, so splitting at the first parenthesis would read the wrong ones.
  const program = path.join(temporaryFolder(), "a) R 1 (b");
  symlinkSync(process.execPath, program);
  const child = spawn(program, ["-e", PROGRAM], { stdio: ["pipe", "pipe", "inherit"] });
  t.after(() => child.kill("SIGKILL"));
  // Waits for "ready", so that the time spent on starting up doesn't fall between two looks.
  await once(child.stdout, "data");

  const hasWorked = createCpuWatch(child.pid);
  assert.equal(await hasWorked(), false);
  child.stdin.write("work\n");
  await once(child.stdout, "data");
  assert.equal(await hasWorked(), true);
  // The half second was already counted by the look before, so it isn't reported twice.
  assert.equal(await hasWorked(), false);

  child.kill("SIGKILL");
  await once(child, "exit");
  assert.equal(await hasWorked(), false);
});

test("a caller decides what an unknown processor time means", async () => {
  for (const ifUnknown of [true, false]) {
    // The null reading is answered with `ifUnknown` and doesn't replace the last known one. The
    // third reading, 1, is thus compared with the first and shows no work, and 2 shows some.
    const readings = [1, null, 1, 2];
    const read = async () => readings.shift()!;
    const hasWorked = createCpuWatch(1, 0, read, { ifUnknown });
    const results = [await hasWorked(), await hasWorked(), await hasWorked(), await hasWorked()];
    assert.deepEqual(results, [true, ifUnknown, false, true]);
  }
});
