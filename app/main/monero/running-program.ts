// The Monero wallet program that this application started last, and how it was started.
import type { ChildProcess } from "node:child_process";
import type { NodeLink } from "../wallet-program/node-link.js";
import { createProgramRecord } from "../wallet-program/started-program.js";

export interface LaunchArguments {
  /** The node as it is configured; the program itself is given the address of the link to it. */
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

/** The file that tells whether the open wallet's files are still its own. */
interface OpenKeys {
  file: string;
  mark: string;
}

export interface Program {
  /** Numbers the programs of this run, from 1. */
  readonly instance: number;
  readonly child: ChildProcess;
  readonly launch: LaunchArguments;
  /** A free port for each program, because the system may have reserved any fixed one. */
  readonly rpcPort: number;
  readonly rpcUrl: string;
  /** New for each program. */
  readonly login: WalletLogin;
  readonly link: NodeLink;
  /** Whether this program receives the calls to `rpcUrl`, and not another one on the same port. */
  readonly isListening: () => Promise<boolean>;
  /** True once the program has answered for the first time. */
  isReady: boolean;
  /** The version of its requests, once it is ready. */
  version?: number;
  /** Missing while no wallet is open. */
  openKeys?: OpenKeys;
  /** How far the open wallet had read the chain when it was opened. */
  openHeight?: number;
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
 * Never taken from the configuration, which a page can write. Null until the program has answered, since
 * another process may be listening on its port until then.
 */
export function runningWalletRpc(): { instance: number; url: string } | null {
  const program = getLiveProgram();
  return program?.isReady ? { instance: program.instance, url: program.rpcUrl } : null;
}
