// The only place that starts the wallet program. It holds no wallet then: the requests open one.
import { spawn } from "node:child_process";
import { mkdirSync } from "node:fs";
import path from "node:path";
import { desktop } from "../../../shell/index.js";
import { getUserDataPaths } from "../../config/config.js";
import { commandThatOutlives, environmentFor } from "../../wallet-program/child-process.js";
import { endWithApplication } from "../../wallet-program/exit-hooks.js";
import { endLeftPrograms } from "../../wallet-program/left-behind.js";
import { findFreePort } from "../../wallet-program/loopback-port.js";
import { createOutputTail } from "../../wallet-program/output-tail.js";
import { createListenerCheck } from "../../wallet-program/port-owner.js";
import { redactSecrets } from "../../wallet-program/secrets.js";
import { walletRpcUrl } from "../../wallet-program/started-program.js";
import { createNodeLink } from "../node-link.js";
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
import { waitForRpcReady } from "./readiness.js";
import { stopMoneroWalletRpc } from "./stop.js";

export type StartedProgram =
  | { rpcUrl: string; reusedExisting: boolean }
  /** A stop was asked for while the start waited. */
  | { stopped: true };

type StartedWith = Pick<Program, "launch" | "rpcPort" | "link" | "login">;

const READY_TIMEOUT_MS = 45_000;
const STOPPED: StartedProgram = { stopped: true };
/** Begins the command line, and tells the program from others. */
const WALLET_DIR_ARGUMENT = "--wallet-dir=";

endWithApplication(getLiveProgram);

/** Starts the wallet program, or takes the one that runs on the same node; without a node, on any. */
export async function startMoneroWalletRpc(
  launch: LaunchArguments,
  { readyTimeoutMs = READY_TIMEOUT_MS } = {},
): Promise<StartedProgram> {
  let stopsBefore = getStopRequests();
  const isCancelled = () => getStopRequests() !== stopsBefore;

  const running = getLiveProgram();
  if (running) {
    const node = launch.daemonAddress.trim();
    const isSameNode = !node || node === running.launch.daemonAddress.trim();
    if (isSameNode && !isStopRequested()) {
      return finishStart(running, { timeoutMs: readyTimeoutMs, isCancelled }, true);
    }
    const stopping = stopMoneroWalletRpc();
    stopsBefore += 1;
    if (!(await stopping).exited) {
      throw new Error("monero-wallet-rpc did not stop, so it was not started again.");
    }
  }

  if (isCancelled()) return STOPPED;

  // One that lost its application holds the wallets' files.
  await endLeftPrograms(getUserDataPaths().moneroRuntimePath, {
    firstArgument: WALLET_DIR_ARGUMENT,
    isCancelled,
  });
  if (isCancelled()) return STOPPED;
  const executable = resolveMoneroWalletRpcPath(launch.walletRpcExePath);
  if (!executable) throw new Error(explainMissingProgram());
  mkdirSync(launch.walletDir, { recursive: true });
  const link = await createNodeLink(launch.daemonAddress);
  const login = createLogin();
  let loginFile = "";
  try {
    const rpcPort = await findFreePort(launch.rpcBindIp);
    if (isCancelled()) return STOPPED;
    loginFile = writeLoginFile(login);
    const start = { launch: { ...launch }, rpcPort, link, login };
    const program = spawnProgram(executable, start, loginFile);
    return await finishStart(program, { timeoutMs: readyTimeoutMs, isCancelled });
  } finally {
    if (loginFile) removeLoginFile(loginFile);
    // The link of a program that runs ends with it.
    if (getLiveProgram()?.link !== link) link.close();
  }
}

/** A program that was too slow for the start before is made use of by the next one. */
async function finishStart(
  program: Program,
  waiting: { timeoutMs: number; isCancelled: () => boolean },
  reusedExisting = false,
): Promise<StartedProgram> {
  const { rpcUrl } = program;
  if (!program.isReady) {
    if (!(await waitForRpcReady(program, waiting))) return STOPPED;
    program.isReady = true;
    // First, so that the news of the running program comes with what the monitor knows.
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
  const child = spawn(...commandThatOutlives(executable, args, { saves: true }), {
    cwd: desktop.getFolder("appData"),
    env: environmentFor(executable),
    stdio: ["ignore", "pipe", "pipe"],
    windowsHide: true,
  });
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

function commandLine({ launch, rpcPort, link }: StartedWith, loginFile: string): string[] {
  const { userData } = getUserDataPaths();
  return [
    WALLET_DIR_ARGUMENT + inWorkingFolder(launch.walletDir),
    `--rpc-bind-ip=${launch.rpcBindIp}`,
    `--rpc-bind-port=${rpcPort}`,
    // Its calls don't leave the machine, and to make a certificate takes longer than all the rest.
    "--rpc-ssl=disabled",
    `--config-file=${inWorkingFolder(loginFile)}`,
    `--daemon-address=${link.address}`,
    "--daemon-ssl=disabled",
    // The program trusts a node on this machine, and so would trust any behind the link.
    "--untrusted-daemon",
    // What the wallet itself logs tells who paid what, and each seed brings hundreds of warnings.
    "--log-level=0,wallet.wallet2:ERROR,mnemonic:ERROR",
    `--log-file=${inWorkingFolder(path.join(userData, "monero-wallet-rpc.log"))}`,
    "--max-log-file-size=5242880",
    "--max-log-files=3",
    // It tells which coins were really spent, and would lie in the user's home otherwise.
    `--shared-ringdb-dir=${inWorkingFolder(path.join(userData, "monero-ringdb"))}`,
  ];
}

/**
 * On Windows the program reads its command line in the system's code page and takes it for UTF-8. The path of a user's
 * folder may hold their name, with its accents; the path from there on is plain.
 */
function inWorkingFolder(file: string): string {
  return path.relative(desktop.getFolder("appData"), file);
}

function listen(program: Program): void {
  const { child, link, login } = program;
  /** What is still in the pipes of a replaced program says nothing of the present one. */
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
  child.on("error", ({ message }) => {
    // A signal that could not be sent is told here too, and ends nothing.
    if (child.pid !== undefined) return;
    link.close();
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
