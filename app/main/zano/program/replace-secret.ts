// The wallet program takes its access secret only from the command line, which every account on the
// computer can read. On Linux the copy that the program works with can be replaced in its memory.
import type { ChildProcess } from "node:child_process";
import { closeSync, openSync, readFileSync, readSync, writeSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { isAlive } from "../../wallet-program/child-process.js";

/** The program needs about 0.1 s to ask for its password; a busy computer needs many times as long. */
const PASSWORD_PROMPT_TIMEOUT_MS = 20_000;
const POLL_MS = 5;
/** `/proc/PID/syscall` begins with this while an x64 process waits for its standard input. */
const READS_STANDARD_INPUT = "0 0x0 ";
const LARGEST_AREA_BYTES = 2 ** 26;

/**
 * Call it before the program gets its password: while it waits for that, it has read its command line and
 * doesn't listen yet. Both secrets must have the same length. Returns false when the program keeps the shown one.
 */
export async function replaceSecret(
  child: ChildProcess,
  shown: string,
  hidden: string,
): Promise<boolean> {
  if (process.platform !== "linux" || process.arch !== "x64") return false;
  try {
    if (!(await waitsForPassword(child))) return false;
    replaceInMemory(child.pid!, shown, hidden);
    return true;
  } catch (error) {
    // Some systems don't let a process access another's memory.
    console.warn("[sw] the access secret stays readable:", (error as Error).message);
    return false;
  }
}

async function waitsForPassword(child: ChildProcess): Promise<boolean> {
  const deadline = performance.now() + PASSWORD_PROMPT_TIMEOUT_MS;
  while (isAlive(child)) {
    const call = readFileSync(`/proc/${child.pid}/syscall`, "utf8");
    if (call.startsWith(READS_STANDARD_INPUT)) return true;
    if (performance.now() > deadline) throw new Error("the program didn't ask for its password");
    await sleep(POLL_MS);
  }
  return false;
}

function replaceInMemory(pid: number, shown: string, hidden: string): void {
  const memory = openSync(`/proc/${pid}/mem`, "r+");
  try {
    for (const { start, size } of writableAreas(pid)) {
      const bytes = Buffer.allocUnsafe(size);
      const found = bytes.subarray(0, readSync(memory, bytes, 0, size, start));
      let at = found.indexOf(shown);
      if (at < 0) continue;
      for (; at >= 0; at = found.indexOf(shown, at + 1)) writeSync(memory, hidden, start + at);
      return;
    }
  } finally {
    closeSync(memory);
  }
  throw new Error("the program's copy was not found");
}

/** The heap comes first, since the copy is there. The stack, which holds the public command line, is left out. */
function writableAreas(pid: number): { start: number; size: number }[] {
  const lines = readFileSync(`/proc/${pid}/maps`, "utf8").split("\n");
  const isHeap = (line: string) => line.endsWith("[heap]");
  return lines
    .filter((line) => / rw/.test(line) && !line.endsWith("[stack]"))
    .sort((a, b) => Number(isHeap(b)) - Number(isHeap(a)))
    .map((line) => {
      const [start, end] = line.split(/[- ]/).map((address) => parseInt(address, 16));
      return { start: start!, size: end! - start! };
    })
    .filter(({ size }) => size <= LARGEST_AREA_BYTES);
}
