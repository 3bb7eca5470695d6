import { setTimeout as sleep } from "node:timers/promises";
import { getUserDataPaths } from "../../config/folders.js";
import { explainBlockedProgram, isKilledAtOnce } from "../../wallet-program/blocked-program.js";
import { isAlive, waitForLastWords } from "../../wallet-program/child-process.js";
import { isPortOpen } from "../../wallet-program/loopback-port.js";
import { portTakenError } from "../../wallet-program/taken-port.js";
import { jsonRpcCall } from "../rpc/calls.js";
import type { Program } from "../running-program.js";
import { getMoneroState } from "../state.js";

// Short, so that a start takes no longer than the program itself.
const TCP_TIMEOUT_MS = 50;
const POLL_SLEEP_MS = 10;
const RPC_TIMEOUT_MS = 800;

export interface Waiting {
  timeoutMs: number;
  isCancelled: () => boolean;
}

/** Waits until the program answers. Returns false if the start was cancelled, but only once the program has ended. */
export async function waitForRpcReady(
  program: Program,
  { timeoutMs, isCancelled }: Waiting,
): Promise<boolean> {
  const deadline = performance.now() + timeoutMs;
  while (performance.now() < deadline) {
    if (!isAlive(program.child)) {
      const error = isCancelled() ? null : await explainExit(program);
      if (!error || isCancelled()) return false;
      throw error;
    }
    // After a cancellation, the program is only saving before it ends, even if it answers.
    if (!isCancelled() && (await doesAnswer(program)) && !isCancelled()) return true;
    await sleep(POLL_SLEEP_MS);
  }
  if (isCancelled()) return false;
  throw new Error("monero-wallet-rpc did not become ready in time.");
}

/** Also notes the program's version. */
async function doesAnswer(program: Program): Promise<boolean> {
  const { launch, rpcPort, rpcUrl, isListening } = program;
  if (!(await isPortOpen(launch.rpcBindIp, rpcPort, TCP_TIMEOUT_MS))) return false;
  // While the program is loading, another process may listen on the port and answer in its place.
  if (!(await isListening())) return false;
  try {
    const call = { method: "get_version", params: {}, timeoutMs: RPC_TIMEOUT_MS };
    const { result } = await jsonRpcCall({ ...call, url: rpcUrl });
    program.version = (result as { version?: number } | undefined)?.version;
    return true;
  } catch {
    return false;
  }
}

async function explainExit({ child }: Program): Promise<Error> {
  await waitForLastWords(child);
  const { lastError, lastExitCode, stdoutTail = "", stderrTail = "" } = getMoneroState();
  if (lastError) return new Error(lastError);
  if (stdoutTail.includes("Failed to bind ")) {
    return portTakenError(
      "Another program took the port that was meant for Monero's wallet program. Try again.",
    );
  }
  const ending = { code: child.exitCode, signal: child.signalCode };
  if (isKilledAtOnce({ ...ending, output: stdoutTail + stderrTail })) {
    return new Error(explainBlockedProgram(getUserDataPaths().moneroRuntimePath));
  }
  return new Error(
    `monero-wallet-rpc exited before RPC became ready (exit ${lastExitCode ?? "unknown"}).`,
  );
}
