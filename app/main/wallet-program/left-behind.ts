// Wallet programs that nothing looks after any more: one that is still saving its wallet after a quit, or one whose
// application crashed. Two programs on one wallet file undo each other's work.
import { readdirSync, readFileSync, statSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { isAlive } from "../atomic-file.js";
import { runTool } from "../run-tool.js";
import { createCpuWatch } from "./cpu-time.js";
import { listOnWindows, type Process } from "./windows-tools.js";

/** On Windows each check starts a program. */
const POLL_MS = process.platform === "win32" ? 2_000 : 200;
const PS_TIMEOUT_MS = 3_000;

interface Waiting {
  /** The start of the first argument, which identifies a run that works on wallets. */
  firstArgument: string;
  /** Whether to wait for a run, judged by its command line. Without it, every run is waited for. */
  isAwaited?: (command: string) => boolean;
  /** Called when there is something to wait for. */
  onWait?: () => void;
  isCancelled: () => boolean;
  /** Whether to lose what the runs haven't saved instead of waiting on. */
  isGivenUp?: () => boolean;
  /**
   * Called for each run that is waited for, with its command line. The returned function tells how long the run may do
   * no work before it counts as stuck, and is killed.
   */
  limitIdleness: (command: string) => () => number;
}

/**
 * Tells every such run of `program` to save and end. Resolves when those that are waited for have ended, or when
 * cancelled.
 */
export async function endLeftPrograms(program: string, waiting: Waiting): Promise<void> {
  const { isAwaited = () => true, onWait } = waiting;
  const left = await findLeft(program, waiting);
  for (const { pid, command } of left) {
    // A run without a port saves nothing before its end, which may be hours away.
    if (!command.includes(" --rpc-bind-port=")) signal(pid, "SIGKILL");
    // On Windows any signal is a kill, perhaps in the middle of a save.
    else if (process.platform !== "win32") signal(pid, "SIGTERM");
  }
  const awaited = left.filter(({ command }) => isAwaited(command));
  if (awaited.length) onWait?.();
  await Promise.all(awaited.map((process) => waitForEnd(program, process, waiting)));
}

/**
 * On Windows the earlier run of the application stays, without a window, until its programs have saved, and ends
 * them itself when they are stuck, unless it was killed.
 */
const isLookedAfter = ({ parent }: Process) => process.platform === "win32" && isAlive(parent);

/** Checks again before each signal, because the system reuses the ids of ended processes. */
async function waitForEnd(program: string, left: Process, waiting: Waiting): Promise<void> {
  const { pid, command } = left;
  const { isCancelled, isGivenUp, limitIdleness } = waiting;
  const isLeft = async () =>
    (await findLeft(program, waiting)).some((process) => process.pid === pid);
  const getIdleLimitMs = limitIdleness(command);
  const hasWorked = createCpuWatch(pid);
  await hasWorked();
  let idleSince = performance.now();
  while (!isCancelled() && (await isLeft())) {
    if (isGivenUp?.()) signal(pid, "SIGKILL");
    else if (performance.now() - idleSince > getIdleLimitMs() && !isLookedAfter(left)) {
      if (await hasWorked()) idleSince = performance.now();
      else if (await isLeft()) signal(pid, "SIGKILL");
    }
    await sleep(POLL_MS);
  }
}

function signal(pid: number, name: NodeJS.Signals): void {
  try {
    process.kill(pid, name);
  } catch {
    // It has just ended.
  }
}

/** The processes of this user that run the program on wallets, except for children that are still in use. */
async function findLeft(program: string, { firstArgument }: Waiting): Promise<Process[]> {
  const opensWallet = `${program} ${firstArgument}`;
  const isLeft = ({ parent, command }: Process) =>
    parent !== process.pid &&
    // When the program is a script, it is the first argument of its interpreter.
    (command.startsWith(opensWallet) ||
      command.slice(command.indexOf(" ") + 1).startsWith(opensWallet));
  return (await listProcesses(program)).filter(isLeft);
}

/** Lists this user's processes that run the program, and on most systems all others, too. */
export async function listProcesses(program: string): Promise<Process[]> {
  if (process.platform === "linux") return listOnLinux();
  try {
    if (process.platform === "win32") return await listOnWindows(program);
    const rows = await runTool("ps", ["-xww", "-o", "pid=,ppid=,args="], PS_TIMEOUT_MS);
    return Array.from(rows.matchAll(/^\s*(\d+)\s+(\d+)\s+(.*)$/gm), ([, pid, parent, command]) => {
      return { pid: Number(pid), parent: Number(parent), command: command! };
    });
  } catch (error) {
    console.warn("[wallet-program] processes can't be listed:", (error as Error).message);
    return [];
  }
}

function listOnLinux(): Process[] {
  const pids = readdirSync("/proc").filter((name) => /^\d+$/.test(name));
  return pids.flatMap((pid) => {
    try {
      const folder = `/proc/${pid}`;
      // Another account could give its processes any command line.
      if (statSync(folder).uid !== process.getuid!()) return [];
      const command = readFileSync(`${folder}/cmdline`, "utf8").replaceAll("\0", " ");
      const parent = /.*\) \S+ (\d+)/s.exec(readFileSync(`${folder}/stat`, "utf8"))?.[1];
      return { pid: Number(pid), parent: Number(parent), command };
    } catch {
      return [];
    }
  });
}
