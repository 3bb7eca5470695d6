// The Monero wallet program that this application started last, and what was asked of it.
import type { ChildProcess } from "node:child_process";
import { createProgramRecord } from "../wallet-program/started-program.js";
import type { NodeLink } from "./node-link.js";

export interface LaunchArguments {
  /** The node as it is set; the program itself is told of the link to it. */
  daemonAddress: string;
  rpcBindIp: string;
  walletDir: string;
  /** The program that the user chose, or "". */
  walletRpcExePath: string;
}

export interface WalletLogin {
  user: string;
  password: string;
}

export interface Program {
  /** Counts the programs of this run, from 1. */
  readonly instance: number;
  readonly child: ChildProcess;
  readonly launch: LaunchArguments;
  /** A free one for each program: the system may have reserved any fixed one. */
  readonly rpcPort: number;
  readonly rpcUrl: string;
  /** New for each program. */
  readonly login: WalletLogin;
  readonly link: NodeLink;
  /** Whether it is this program that takes the calls to `rpcUrl`, and not somebody on its port. */
  readonly isListening: () => Promise<boolean>;
  /** Its first answer has come. */
  isReady: boolean;
}

export const {
  getProgram,
  getLiveProgram,
  isManagedProcessRunning,
  getProcessInstance,
  isStopRequested,
  getStopRequests,
  noteStopRequest,
  noteLaunch,
  noteProgram,
} = createProgramRecord<LaunchArguments, Program>();

/**
 * Never taken from the configuration, which a page can write; and not before the program has answered,
 * since anyone may listen on its port until then.
 */
export function runningWalletRpc(): { instance: number; url: string } | null {
  const program = getLiveProgram();
  return program?.isReady ? { instance: program.instance, url: program.rpcUrl } : null;
}
