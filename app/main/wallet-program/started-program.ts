// The wallet program that was started last, and the launch and stop requests since. Other modules learn from
// this record whether the program is alive and which one it is.
import type { ChildProcess } from "node:child_process";
import { isAlive } from "./child-process.js";

interface StartedProgram {
  /** Counts the programs of this run, from 1. */
  readonly instance: number;
  readonly child: ChildProcess;
}

export function createProgramRecord<Launch, Program extends StartedProgram>() {
  /** Kept after its program has ended. */
  let launch: Launch | null = null;
  let program: Program | null = null;
  let instance = 0;
  /** True from a stop request until the next launch. The program may outlive the request while it saves. */
  let stopRequested = false;
  let stopRequests = 0;

  const getLiveProgram = () => (isAlive(program?.child) ? program : null);

  return {
    getLaunch: (): Launch | null => launch,
    getProgram: (): Program | null => program,
    getLiveProgram,
    isManagedProcessRunning: (): boolean => getLiveProgram() !== null,
    getProcessInstance: (): number => instance,
    isStopRequested: (): boolean => stopRequested,
    /** Lets a waiting caller see whether another stop was requested meanwhile. */
    getStopRequests: (): number => stopRequests,
    noteStopRequest: (): void => {
      stopRequested = true;
      stopRequests += 1;
    },
    noteLaunch: (newLaunch: Launch): void => {
      launch = newLaunch;
      stopRequested = false;
    },
    noteProgram: (newProgram: Program): void => {
      program = newProgram;
      instance = newProgram.instance;
    },
  };
}

/** Where a wallet program takes its calls. */
export function walletRpcUrl(bindIp: string, port: number): string {
  const host = bindIp.includes(":") && !bindIp.startsWith("[") ? `[${bindIp}]` : bindIp;
  return `http://${host}:${port}/json_rpc`;
}
