import path from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { explainBlockedProgram, isKilledAtOnce } from "../../wallet-program/blocked-program.js";
import { waitForLastWords } from "../../wallet-program/child-process.js";
import { isPortOpen } from "../../wallet-program/loopback-port.js";
import { walletRpcUrl } from "../../wallet-program/started-program.js";
import { SYNC_BEHIND_THRESHOLD } from "../../wallet-program/sync-phase.js";
import { portTakenError } from "../../wallet-program/taken-port.js";
import { explainOutput } from "../explain-output.js";
import { isRestartArmed } from "./auto-restart.js";
import {
  getProcessInstance,
  getProgram,
  isManagedProcessRunning,
  isStopRequested,
  notePasswordAccepted,
} from "./program.js";
import { jsonRpcCall } from "./rpc.js";
import { refuseShortChain } from "./short-chain.js";
import { startSimplewallet } from "./start.js";
import { getSimplewalletState } from "./state.js";
import { stopForRestart } from "./stop.js";
import { getSyncMonitor } from "./sync-monitor.js";

// Short, so that an unlock is no slower than the program itself.
const TCP_TIMEOUT_MS = 50;
const POLL_SLEEP_MS = 30;
const RPC_TIMEOUT_MS = 800;
const DEFAULT_TIMEOUT_MS = 120_000;
const DEADLINE_EXTENSION_MS = 120_000;

export interface ReadinessOptions {
  rpcBindIp: string;
  rpcBindPort: number;
  timeoutMs?: number;
}

export type Readiness =
  /** A wallet too busy for the probe may have no address yet. */
  | { ok: true; url: string; address: string; busy?: true }
  /** A stop was requested. */
  | { ok: false; stopped: true };

const STOPPED: Readiness = { ok: false, stopped: true };

/** Waits until the program that was just launched answers a call. */
export async function waitForWalletRpcReady(options: ReadinessOptions): Promise<Readiness> {
  const { rpcBindIp, rpcBindPort, timeoutMs = DEFAULT_TIMEOUT_MS } = options;
  const url = walletRpcUrl(rpcBindIp, rpcBindPort);
  const outputReceived = () => getProgram()?.stdout.received() ?? 0;
  let deadline = performance.now() + timeoutMs;
  let heard = outputReceived();
  let mayRestart = true;

  while (performance.now() < deadline) {
    if (!isManagedProcessRunning()) {
      if (isStopRequested()) return STOPPED;
      if (!isRestartArmed()) {
        const error = await explainExit(options);
        if (isStopRequested()) return STOPPED;
        throw error;
      }
    }

    // A scan that still prints progress extends the deadline.
    const isPrinting = outputReceived() !== heard;
    if (isPrinting && /at height|resynced/.test(getSimplewalletState().stdoutTail ?? "")) {
      deadline = Math.max(deadline, performance.now() + DEADLINE_EXTENSION_MS);
    }
    heard = outputReceived();

    // A program that was told to stop may still answer while it saves.
    const ready = isStopRequested() ? null : await probe(url, options);
    if (!isStopRequested()) {
      if (ready) return ready;
      if (shouldAcceptBusyReady()) {
        const { walletAddress: address = "" } = getSimplewalletState();
        return { ok: true, url, address, busy: true };
      }
      if (getSyncMonitor()?.isDeaf()) {
        if (!(await restartDeafProgram(mayRestart))) return STOPPED;
        mayRestart = false;
      }
    }
    await sleep(POLL_SLEEP_MS);
  }
  throw withReason(`Wallet RPC did not become ready at ${rpcBindIp}:${rpcBindPort}.`);
}

async function explainExit({ rpcBindIp, rpcBindPort }: ReadinessOptions): Promise<Error> {
  const program = getProgram();
  // A program that can't be started reports it a moment later, too.
  if (program) await waitForLastWords(program.child);
  const { lastError } = getSimplewalletState();
  if (lastError) return new Error(lastError);
  // The exit code is the same as for a wrong password.
  if (program?.stdout.raw().includes("Failed to bind to ")) {
    if (await isPortOpen(rpcBindIp, rpcBindPort)) {
      return portTakenError(
        "Another program took the port that was meant for Zano's wallet program. Try again.",
      );
    }
    // The program doesn't support IPv6.
    const choice = rpcBindIp.includes(":") ? "the address 127.0.0.1" : "another port";
    return new Error(
      `The wallet program can't listen on ${rpcBindIp}, port ${rpcBindPort}. Choose ${choice} in Settings → Info.`,
    );
  }
  if (program?.copy.isDamaged()) {
    return new Error(
      "What a scan had read while the application was closed was damaged, perhaps by a power failure. Unlock again to go on with what was saved before.",
    );
  }
  if (program?.stdout.raw().includes(".outkey2ki file?")) {
    const { name, base } = path.parse(program.launch.walletFile);
    return new Error(
      `A view-only wallet consists of two files. Put the “${name}.outkey2ki” that belongs to “${base}” beside it, then try again.`,
    );
  }
  if (program && /failed to (read file|deserialize)/.test(program.stdout.raw())) {
    const file = path.basename(program.launch.walletFile);
    return new Error(
      `The wallet's file, “${file}”, is damaged or can't be read. Put a backup of it in its place, or restore the wallet from its seed phrase.`,
    );
  }
  const { lastExitCode, fileFault } = getSimplewalletState();
  // The application kills a program that has lost its wallet's file.
  if (program && !fileFault) {
    const { child, stdout, stderr, launch } = program;
    const ending = { code: child.exitCode, signal: child.signalCode };
    if (isKilledAtOnce({ ...ending, output: stdout.raw() + stderr.raw() })) {
      return new Error(explainBlockedProgram(launch.simplewalletExePath));
    }
  }
  return withReason(
    `simplewallet exited before RPC became ready (exit ${lastExitCode ?? "unknown"}).`,
  );
}

function withReason(failure: string): Error {
  const { stderrTail = "", stdoutTail = "" } = getSimplewalletState();
  return new Error(`${failure} ${explainOutput(failure, `${stderrTail}\n${stdoutTail}`)}`);
}

async function probe(url: string, options: ReadinessOptions): Promise<Readiness | null> {
  const { rpcBindIp, rpcBindPort } = options;
  if (!(await isPortOpen(rpcBindIp, rpcBindPort, TCP_TIMEOUT_MS))) return null;
  const instance = getProcessInstance();
  try {
    const call = { url, method: "getaddress", params: {}, timeoutMs: RPC_TIMEOUT_MS };
    const { result } = await jsonRpcCall(call);
    // The program may have died and another one taken its port: that answer isn't the wallet's.
    if (!isManagedProcessRunning() || getProcessInstance() !== instance) return null;
    notePasswordAccepted(instance);
    getSyncMonitor()?.noteAnswer();
    return { ok: true, url, address: String((result as { address?: string })?.address ?? "") };
  } catch {
    return null;
  }
}

/**
 * A wallet that begins to scan before the first short probe gets through answers none until the scan ends. It is open
 * all the same if the monitor got an answer, or if the wallet accepted its password and is on its way through the chain.
 */
function shouldAcceptBusyReady(): boolean {
  const { walletHeight, passwordVerified, syncHeight, daemonHeight } = getSimplewalletState();
  const blocksLeft = (daemonHeight ?? 0) - (syncHeight ?? Infinity);
  const isOnItsWay = passwordVerified === true && blocksLeft > SYNC_BEHIND_THRESHOLD;
  return isManagedProcessRunning() && (walletHeight != null || isOnItsWay);
}

/** Returns false when another caller requested a stop meanwhile. */
async function restartDeafProgram(mayRestart: boolean): Promise<boolean> {
  // The stop drops the password.
  const launch = { ...getProgram()!.launch };
  const again = mayRestart && launch.password !== "";
  console.warn(
    `[sw] wallet RPC stopped accepting connections while starting — ${again ? "restarting it" : "giving up"}`,
  );
  if (again) await refuseShortChain(launch);
  if (isStopRequested()) return false;
  const { wanted } = await stopForRestart();
  if (!wanted) return false;
  if (!again) {
    throw new Error("The wallet stopped responding while starting. Please try again.");
  }
  await startSimplewallet(launch, { isAutoRestart: true });
  return true;
}
