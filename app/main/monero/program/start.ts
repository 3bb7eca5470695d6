// The only place that starts the wallet program. It has no wallet open then: the requests open one.
import { spawn } from "node:child_process";
import { mkdirSync } from "node:fs";
import path from "node:path";
import { desktop } from "../../../shell/index.js";
import { getUserDataPaths } from "../../config/folders.js";
import { describeRefusal } from "../../wallet-program/blocked-program.js";
import {
  commandThatOutlives,
  environmentFor,
  IS_DETACHED,
} from "../../wallet-program/child-process.js";
import { endWithApplication } from "../../wallet-program/exit-hooks.js";
import { endLeftPrograms } from "../../wallet-program/left-behind.js";
import { findFreePort } from "../../wallet-program/loopback-port.js";
import { createOutputTail } from "../../wallet-program/output-tail.js";
import { createListenerCheck } from "../../wallet-program/port-owner.js";
import { redactSecrets } from "../../wallet-program/secrets.js";
import { walletRpcUrl } from "../../wallet-program/started-program.js";
import { retryOnTakenPort } from "../../wallet-program/taken-port.js";
import { createChainLink } from "../chain-link.js";
import { killIfFilesLost } from "../open-files.js";
import {
  getLiveProgram,
  getProcessInstance,
  getProgram,
  getStopRequests,
  isStopRequested,
  type LaunchArguments,
  noteLaunch,
  noteProgram,
  type Program,
} from "../running-program.js";
import { NO_LIVE_SCAN, setMoneroState } from "../state.js";
import { startSyncMonitor, stopSyncMonitor } from "../sync/monitor.js";
import { explainMissingProgram, resolveMoneroWalletRpcPath } from "./find-program.js";
import { createLogin, removeLoginFile, writeLoginFile } from "./login-file.js";
import { type Waiting, waitForRpcReady } from "./readiness.js";
import { stopMoneroWalletRpc } from "./stop.js";

export type StartedProgram =
  | { rpcUrl: string; reusedExisting: boolean }
  /** A stop was requested while the start was waiting. */
  | { stopped: true };

type StartedWith = Pick<Program, "launch" | "rpcPort" | "link" | "login">;

const READY_TIMEOUT_MS = 45_000;
/** A program that has done no work for this long has saved its wallet, and is stuck on its way out. */
const LEFT_RUN_IDLE_LIMIT_MS = 10_000;
const STOPPED: StartedProgram = { stopped: true };
/** The first argument on the command line, which distinguishes the program from others. */
const WALLET_DIR_ARGUMENT = "--wallet-dir=";

endWithApplication(() => {
  const program = getLiveProgram();
  if (program) killIfFilesLost(program);
  return program;
});

/**
 * Starts the wallet program, or reuses the running one if it uses the same node. Without a node, any running
 * one will do.
 */
export async function startMoneroWalletRpc(
  launch: LaunchArguments,
  { readyTimeoutMs = READY_TIMEOUT_MS } = {},
): Promise<StartedProgram> {
  let stopsBefore = getStopRequests();
  const isCancelled = () => getStopRequests() !== stopsBefore;
  const waiting: Waiting = { timeoutMs: readyTimeoutMs, isCancelled };

  const running = getLiveProgram();
  if (running) {
    const node = launch.daemonAddress.trim();
    const isSameNode = !node || node === running.launch.daemonAddress.trim();
    if (isSameNode && !isStopRequested()) {
      return finishStart(running, waiting, true);
    }
    const stopping = stopMoneroWalletRpc();
    stopsBefore += 1;
    if (!(await stopping).exited) {
      throw new Error("monero-wallet-rpc did not stop, so it was not started again.");
    }
  }

  if (isCancelled()) return STOPPED;

  // A program that has outlived its application still holds the wallets' files.
  await endLeftPrograms(getUserDataPaths().moneroRuntimePath, {
    firstArgument: WALLET_DIR_ARGUMENT,
    onWait: () => setMoneroState({ awaitsLeftRun: true }),
    isCancelled,
    limitIdleness: () => () => LEFT_RUN_IDLE_LIMIT_MS,
  });
  setMoneroState({ awaitsLeftRun: false });
  if (isCancelled()) return STOPPED;
  const executable = resolveMoneroWalletRpcPath(launch.walletRpcExePath);
  if (!executable) throw new Error(explainMissingProgram());
  mkdirSync(launch.walletDir, { recursive: true });
  return retryOnTakenPort(() => startOnFreePort(executable, launch, waiting));
}

async function startOnFreePort(
  executable: string,
  launch: LaunchArguments,
  waiting: Waiting,
): Promise<StartedProgram> {
  const link = await createChainLink(launch.daemonAddress);
  const login = createLogin();
  let loginFile = "";
  try {
    const rpcPort = await findFreePort(launch.rpcBindIp);
    if (waiting.isCancelled()) return STOPPED;
    loginFile = writeLoginFile(login);
    const start = { launch: { ...launch }, rpcPort, link, login };
    return await finishStart(spawnProgram(executable, start, loginFile), waiting);
  } finally {
    if (loginFile) removeLoginFile(loginFile);
    // The link of a running program is closed when the program ends.
    if (getLiveProgram()?.link !== link) link.close();
  }
}

/** Also finishes the start of a program that was too slow for the previous attempt. */
async function finishStart(
  program: Program,
  waiting: Waiting,
  reusedExisting = false,
): Promise<StartedProgram> {
  const { rpcUrl } = program;
  if (!program.isReady) {
    if (!(await waitForRpcReady(program, waiting))) return STOPPED;
    program.isReady = true;
    // The monitor comes first, so that the news of the running program includes what the monitor knows.
    startSyncMonitor(program);
    setMoneroState({ status: "running", rpcUrl });
  }
  return { rpcUrl, reusedExisting };
}

function spawnProgram(executable: string, start: StartedWith, loginFile: string): Program {
  const { launch, rpcPort } = start;
  const { rpcBindIp, daemonAddress } = launch;
  const args = commandLine(start, loginFile);
  noteLaunch(launch);
  setMoneroState({
    status: "starting",
    lastError: null,
    lastExitCode: null,
    rpcUrl: null,
    daemonAddress: daemonAddress || null,
    stdoutTail: "",
    stderrTail: "",
    ...NO_LIVE_SCAN,
  });
  const child = spawnChild(executable, args);
  const program: Program = {
    instance: getProcessInstance() + 1,
    child,
    ...start,
    rpcUrl: walletRpcUrl(rpcBindIp, rpcPort),
    isListening: createListenerCheck(child, rpcPort),
    isReady: false,
  };
  noteProgram(program);
  listen(program);
  return program;
}

function spawnChild(executable: string, args: string[]) {
  try {
    return spawn(...commandThatOutlives(executable, args, { saves: true }), {
      cwd: desktop.getFolder("appData"),
      env: environmentFor(executable),
      stdio: ["ignore", "pipe", "pipe"],
      windowsHide: true,
      detached: IS_DETACHED,
    });
  } catch (error) {
    // Node.js throws some of the system's refusals, and reports the others with an event.
    const refusal = describeRefusal(error, executable);
    noteEnd({ lastError: refusal.message });
    throw refusal;
  }
}

function commandLine({ launch, rpcPort, link }: StartedWith, loginFile: string): string[] {
  const { userData } = getUserDataPaths();
  return [
    WALLET_DIR_ARGUMENT + inWorkingFolder(launch.walletDir),
    `--rpc-bind-ip=${launch.rpcBindIp}`,
    `--rpc-bind-port=${rpcPort}`,
    // The program's calls don't leave the machine, and creating a certificate takes longer than everything
    // else.
    "--rpc-ssl=disabled",
    `--config-file=${inWorkingFolder(loginFile)}`,
    `--daemon-address=${link.address}`,
    "--daemon-ssl=disabled",
    // The program trusts a node on this machine, so it would trust any node behind the link.
    "--untrusted-daemon",
    // The wallet's own log messages reveal who paid what, and each seed causes hundreds of warnings.
    "--log-level=0,wallet.wallet2:ERROR,mnemonic:ERROR",
    `--log-file=${inWorkingFolder(path.join(userData, "monero-wallet-rpc.log"))}`,
    "--max-log-file-size=5242880",
    "--max-log-files=3",
    // This database reveals which coins were really spent, and would be in the user's home folder otherwise.
    `--shared-ringdb-dir=${inWorkingFolder(path.join(userData, "monero-ringdb"))}`,
  ];
}

/**
 * On Windows, the program gets its command line in the system's code page, but reads it as UTF-8. The path of a
 * user's folder may contain their name, with accents. The rest of the path is plain ASCII, so a relative path
 * is safe.
 */
function inWorkingFolder(file: string): string {
  return path.relative(desktop.getFolder("appData"), file);
}

function listen(program: Program): void {
  const { child, link, login } = program;
  /** Output that is still in the pipes of a replaced program says nothing about the present one. */
  const isCurrent = () => getProgram() === program;

  for (const [name, field] of [
    ["stdout", "stdoutTail"],
    ["stderr", "stderrTail"],
  ] as const) {
    const tail = createOutputTail((text) => redactSecrets(text, login.password));
    child[name]?.on("error", () => {});
    child[name]?.setEncoding("utf8").on("data", (chunk: string) => {
      if (!isCurrent()) return;
      tail.append(chunk);
      setMoneroState({ [field]: tail.shown() });
    });
  }
  child.on("exit", (lastExitCode) => {
    link.close();
    if (isCurrent()) noteEnd({ lastExitCode });
  });
  child.on("error", (error) => {
    // A signal that couldn't be sent also emits this event, and doesn't end the program.
    if (child.pid !== undefined) return;
    link.close();
    const { message } = describeRefusal(error, getUserDataPaths().moneroRuntimePath);
    if (isCurrent()) noteEnd({ lastError: message });
  });
}

function noteEnd(reason: { lastExitCode: number | null } | { lastError: string }): void {
  stopSyncMonitor();
  setMoneroState({
    status: "stopped",
    ...reason,
    rpcUrl: null,
    daemonAddress: null,
    ...NO_LIVE_SCAN,
  });
}
