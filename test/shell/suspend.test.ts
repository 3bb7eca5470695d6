/*
 * Runs watchSuspend in a child process, stops that process with a signal and lets it go on, then
 * reads from its output which events it reported. A separate process is needed because a stopped
 * one couldn't run the test. The module comes from dist, so the application has to be built first.
 */
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import path from "node:path";
import { test } from "node:test";
import { setTimeout as delay } from "node:timers/promises";
import { pathToFileURL } from "node:url";

const program = `
  const { watchSuspend } = await import(process.argv[1]);
  const report = (...event) => console.log(JSON.stringify(event));
  watchSuspend({ suspend: (at) => report("suspend", at), resume: () => report("resume") }, 10, 1000);
  console.log("ready");
`;
const suspendModule = pathToFileURL(path.resolve("dist/app/shell/suspend.js")).href;

test("a suspended process learns since when it stood still", async (t) => {
  const args = ["--input-type=module", "--eval", program, suspendModule];
  const child = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
  t.after(() => child.kill("SIGKILL"));
  const output = child.stdout.setEncoding("utf8");
  // The first output is "ready", which shows that the watch has begun before the stop.
  await once(output, "data");
  await delay(50);

  const stoppedAt = Date.now();
  child.kill("SIGSTOP");
  await delay(2500);
  child.kill("SIGCONT");
  let text = "";
  // Output can arrive in pieces, so collect it until the second event is there.
  while (!text.includes("resume")) text += String(await once(output, "data"));
  const [suspend, resume] = text.trim().split("\n");
  const [name, at] = JSON.parse(suspend!) as [string, number];
  assert.equal(name, "suspend");
  assert.ok(Math.abs(at - stoppedAt) < 1000, `${at - stoppedAt} ms from the stop`);
  assert.equal(resume, '["resume"]');
});
