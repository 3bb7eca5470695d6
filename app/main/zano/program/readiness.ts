// Waits until the program has opened its wallet.
import path from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { explainBlockedProgram, isKilledAtOnce } from "../../wallet-program/blocked-program.js";
import { isAlive, sendSignal, waitForLastWords } from "../../wallet-program/child-process.js";
import { isPortOpen } from "../../wallet-program/loopback-port.js";
import { portTakenError } from "../../wallet-program/taken-port.js";
import { explainOutput } from "../explain-output.js";
import { markFullScan } from "./full-scan.js";
import {
  getProgram,
  isStopRequested,
  notePasswordAccepted,
  type Program,
  type Readiness,
} from "./program.js";
import { getSimplewalletState, setSimplewalletState } from "./state.js";
import { startSyncMonitor } from "./sync-monitor.js";
import { askWallet, type WalletInfo } from "./wallet-info.js";

// Short, so that an unlock is no slower than the program itself.
const TCP_TIMEOUT_MS = 50;
const POLL_SLEEP_MS = 30;
/** An old computer may need minutes to load a large wallet. */
const READY_TIMEOUT_MS = 600_000;

/** What the program says about a file that it can't read. */
export const UNREADABLE = /failed to (read file|deserialize)/;

const DAMAGED_COPY_TEXT =
  "What a scan had read while the application was closed was damaged, perhaps by a power failure. Unlock again to go on with what was saved before.";

const STOPPED: Readiness = { ok: false, stopped: true };

/** Resolves when the program that was just launched has answered a call. */
export const waitForWalletRpcReady = async (): Promise<Readiness> =>
  (!isStopRequested() && getProgram()?.opening) || STOPPED;

export async function waitForFirstAnswer(program: Program): Promise<Readiness> {
  const { child, launch } = program;
  const { rpcBindIp, rpcBindPort } = launch;
  const isGivenUp = () => getProgram() !== program || isStopRequested();
  const deadline = performance.now() + READY_TIMEOUT_MS;
  while (performance.now() < deadline) {
    if (isGivenUp()) return STOPPED;
    if (!isAlive(child)) {
      const error = await explainExit(program);
      if (isGivenUp()) return STOPPED;
      throw error;
    }
    const isOpen = await isPortOpen(rpcBindIp, rpcBindPort, TCP_TIMEOUT_MS);
    const info = isOpen ? await askWallet(program).catch(() => null) : null;
    // A program that was told to stop may still answer while it saves.
    if (info && !isGivenUp()) return noteOpened(program, info);
    await sleep(POLL_SLEEP_MS);
  }
  throw withReason(`Wallet RPC did not become ready at ${rpcBindIp}:${rpcBindPort}.`);
}

function noteOpened(program: Program, { address, height, ...info }: WalletInfo): Readiness {
  const { child, copy, launch, rpcUrl } = program;
  const isWhole = copy.noteOpened(address, height);
  if (copy.isDamaged()) {
    // It would read the whole chain again.
    sendSignal(child, "SIGKILL", "sw");
    throw new Error(DAMAGED_COPY_TEXT);
  }
  if (!isWhole || height === 0) markFullScan(launch.walletFile);
  setSimplewalletState({
    status: "running",
    rpcUrl,
    walletAddress: address,
    walletHeight: height,
    ...info,
  });
  notePasswordAccepted(program);
  startSyncMonitor(program);
  return { ok: true, address };
}

async function explainExit({ child, copy, launch, stdout, stderr }: Program): Promise<Error> {
  const { rpcBindIp, rpcBindPort, walletFile } = launch;
  // A program that can't be started reports it a moment later, too.
  await waitForLastWords(child);
  const { lastError, lastExitCode, fileFault } = getSimplewalletState();
  if (lastError) return new Error(lastError);
  const output = stdout.raw();
  // The exit code is the same as for a wrong password.
  if (output.includes("Failed to bind to ")) {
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
  if (copy.isDamaged()) return new Error(DAMAGED_COPY_TEXT);
  if (output.includes(".outkey2ki file?")) {
    const { name, base } = path.parse(walletFile);
    return new Error(
      `A view-only wallet consists of two files. Put the “${name}.outkey2ki” that belongs to “${base}” beside it, then try again.`,
    );
  }
  if (UNREADABLE.test(output)) {
    const file = path.basename(walletFile);
    return new Error(
      `The wallet's file, “${file}”, is damaged or can't be read. Put a backup of it in its place, or restore the wallet from its seed phrase.`,
    );
  }
  const ending = { code: child.exitCode, signal: child.signalCode };
  // The application ends a program that has lost its wallet's file.
  if (!fileFault && isKilledAtOnce({ ...ending, output: output + stderr.raw() })) {
    return new Error(explainBlockedProgram(launch.simplewalletExePath));
  }
  return withReason(
    `simplewallet exited before RPC became ready (exit ${lastExitCode ?? "unknown"}).`,
  );
}

function withReason(failure: string): Error {
  const { stderrTail = "", stdoutTail = "" } = getSimplewalletState();
  return new Error(`${failure} ${explainOutput(failure, `${stderrTail}\n${stdoutTail}`)}`);
}
