/*
 * Checks which programs of an earlier run are ended, and how patiently. `prepare` writes a shell
 * script that reacts to the terminate signal as told, and its `leave` starts a command whose
 * parent exits at once. `end` then runs `endLeftPrograms` and returns how often it reported a
 * wait. Real processes are used, so the cleanup kills by pid whatever still runs before it removes
 * the folder.
 */
import assert from "node:assert/strict";
import { execFileSync, spawn } from "node:child_process";
import { existsSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { type TestContext, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { pretendMacProcessorTime } from "../../support/mac-processor-time.js";
import { installWindowsPrograms } from "../../support/windows-programs.js";
import { endLeftPrograms } from "../../../app/main/wallet-program/left-behind.js";

const SERVER = ["--wallet-file=w", "--rpc-bind-port=1"];

/** A program that does this when it's told to end. `leave` starts it as an orphan. */
function prepare(t: TestContext, onTerminate: string) {
  const folder = mkdtempSync(path.join(os.tmpdir(), "left-behind-"));
  const program = path.join(folder, "simplewallet");
  const saved = path.join(folder, "saved");
  // The shell runs its trap only between commands, so the loop sleeps briefly. The file `ready`
  // appears after the trap is set; a signal sent earlier would end the script without it. An empty
  // `onTerminate` makes the script ignore the signal.
  const script = `#!/bin/sh\ntrap '${onTerminate}' TERM\ntouch ready\nwhile :; do sleep 0.05; done\n`;
  writeFileSync(program, script, { mode: 0o755 });
  const pids: number[] = [];
  t.after(() => {
    for (const pid of pids) if (isRunning(pid)) process.kill(pid, "SIGKILL");
    rmSync(folder, { recursive: true });
  });
  function leave(...command: string[]): number {
    // The outer shell prints the pid and exits, which leaves the program an orphan. Its output
    // goes to `/dev/null`, because `execFileSync` would otherwise wait for the pipe that the
    // program holds open.
    const start = `"$@" >/dev/null 2>&1 & echo $!; while [ ! -e ready ]; do sleep 0.01; done`;
    const args = ["-c", start, "sh", ...command];
    const pid = Number(execFileSync("/bin/sh", args, { cwd: folder, encoding: "utf8" }));
    pids.push(pid);
    return pid;
  }
  return { folder, program, saved, leave };
}

function isRunning(pid: number): boolean {
  try {
    const state = execFileSync("ps", ["-o", "state=", "-p", String(pid)], { encoding: "utf8" });
    // A zombie has ended but hasn't been collected by its parent yet, so it counts as not running.
    // For an unknown pid `ps` fails, which leads to the same answer.
    return !state.startsWith("Z");
  } catch {
    return false;
  }
}

async function end(program: string, idleLimitMs = 60_000): Promise<number> {
  let waits = 0;
  const onWait = () => void waits++;
  const waiting = { firstArgument: "--wallet-file=", onWait, isCancelled: () => false };
  await endLeftPrograms(program, { ...waiting, limitIdleness: () => () => idleLimitMs });
  return waits;
}

test("waits for a program that is still saving, however long that takes", async (t) => {
  const { program, saved, leave } = prepare(t, "sleep 0.6; touch saved; exit");
  const pid = leave(program, ...SERVER);
  // Saving takes 0.6 seconds, longer than the idle limit of 250 ms, and is spent asleep. The
  // command prints the clock, so each later call gives a higher value.
  pretendMacProcessorTime(t, "date +0:%s.%N");
  const waits = await end(program, 250);
  assert.deepEqual([waits, existsSync(saved), isRunning(pid)], [1, true, false]);
  assert.equal(await end(program), 0);
});

test("kills a program that is stuck, or that only reads the chain again", async (t) => {
  const { program, leave } = prepare(t, "");
  // The empty trap ignores the terminate signal, so only a kill can end this program.
  const stuck = leave(program, ...SERVER);
  await end(program, 100);
  const rescan = leave(program, "--wallet-file=w", "--resync-and-exit");
  await end(program);
  assert.deepEqual([isRunning(stuck), isRunning(rescan)], [false, false]);
});

test("on Windows, where any signal kills, a program that is still saving gets none", async (t) => {
  const { program, saved, leave } = prepare(t, "touch saved; exit");
  const pid = leave(program, ...SERVER);
  // The pid is written into both scripts, so the program must already run. The list shows it only
  // while `kill -0` still finds it, which is how the wait can come to an end.
  installWindowsPrograms(t, {
    "tasklist.exe": `kill -0 ${pid} 2>/dev/null && printf '"simplewallet","${pid}","Console"\\r\\n'; true`,
    "powershell.exe": `printf '${pid} 1 "${program}" "${SERVER.join('" "')}"\\r\\n'`,
  });
  const platform = Object.getOwnPropertyDescriptor(process, "platform")!;
  t.after(() => Object.defineProperty(process, "platform", platform));
  Object.defineProperty(process, "platform", { ...platform, value: "win32" });
  const ending = end(program, 100);
  // One second is ten times the idle limit. The program must still run, and a missing `saved`
  // shows that its trap never got a signal.
  await sleep(1_000);
  assert.deepEqual([isRunning(pid), existsSync(saved)], [true, false]);
  process.kill(pid, "SIGKILL");
  assert.equal(await ending, 1);
});

test("ends nothing else, and no program of this application", async (t) => {
  const { program, leave } = prepare(t, "exit");
  // A child of this process has the same path and arguments as a program left behind, and only its
  // parent tells them apart.
  const own = spawn(program, SERVER, { cwd: path.dirname(program), stdio: "ignore" });
  t.after(() => own.kill("SIGKILL"));
  // `tail` has the program's path merely as an argument. It never creates `ready`, so `leave`
  // returns thanks to the file that `own` creates in the same folder.
  const reader = leave("tail", "-f", program);
  const other = prepare(t, "exit");
  // Has the same file name and arguments but lies in another folder, so comparing names alone
  // would end it.
  const namesake = other.leave(other.program, ...SERVER);
  assert.equal(await end(program), 0);
  assert.deepEqual([own.exitCode, isRunning(reader), isRunning(namesake)], [null, true, true]);
});
