import { endChild, isAlive, sendSignal } from "../../wallet-program/child-process.js";
import { createCpuWatch } from "../../wallet-program/cpu-time.js";
import { readCpuSecondsOnWindows } from "../../wallet-program/windows-tools.js";
import { cancelAutoRestart } from "./auto-restart.js";
import { getLiveProgram, getStopRequests, noteStopRequest, type Program } from "./program.js";
import { abortInFlightCalls, fetchDaemonHeight, isAbortError, jsonRpcCall } from "./rpc.js";
import { getSimplewalletState, NO_LIVE_SCAN, setSimplewalletState } from "./state.js";
import { stopSyncMonitor } from "./sync-monitor.js";
import { cancelResumeProbe } from "./wake.js";

/** A kill while the program saves its cache makes the next unlock scan the chain from scratch. */
const EXIT_GRACE_MS = 6_000;
/** The program notices the signal only between two batches of blocks, or two attempts to reach its node. */
const EXIT_GRACE_BUSY_MS = 30_000;
/** A call refused after this long was held up by a scan, and its token may have expired meanwhile. */
const HELD_UP_MS = 30_000;
/** `fetch` itself gives up after five minutes. */
const LONGEST_CALL_MS = 240_000;

export interface StopResult {
  exited: boolean;
  /** The time since the signal. */
  ms: number;
}

let underWay: { program: Program; result: Promise<StopResult> } | null = null;
let isQuitting = false;

/**
 * Ends the wallet program and lets it save. The signal is sent before the first wait. Without `save`
 * this returns right after the signal, for a caller that has no time left. With `isQuit` nothing else waits
 * for the wallet any more, so on Windows the program gets as long as it keeps working.
 */
export async function stopSimplewallet({ save = true, isQuit = false } = {}): Promise<StopResult> {
  isQuitting ||= isQuit;
  noteStopRequest();
  cancelAutoRestart();
  stopSyncMonitor();
  cancelResumeProbe();

  const { status, isScanning, isSyncing, daemonLinkDown } = getSimplewalletState();
  const program = getLiveProgram();
  if (!program) {
    if (status === "stopping") setSimplewalletState({ status: "stopped" });
    return { exited: true, ms: 0 };
  }
  // A second stop would get the short grace period, since the state no longer shows a scan.
  if (save && underWay?.program === program) return underWay.result;

  setSimplewalletState({ status: "stopping", ...NO_LIVE_SCAN });
  if (!save) {
    sendSignal(program.child, "SIGTERM", "sw");
    return { exited: false, ms: 0 };
  }
  const isBusy = isScanning || isSyncing || daemonLinkDown;
  const graceMs = isBusy ? EXIT_GRACE_BUSY_MS : EXIT_GRACE_MS;
  const stop = { program, result: endProgram(program, graceMs) };
  underWay = stop;
  const result = await stop.result;
  if (underWay === stop) underWay = null;
  return result;
}

/** Ends the program to start another; `wanted` is false when another caller requested a stop meanwhile. */
export async function stopForRestart(): Promise<{ exited: boolean; wanted: boolean }> {
  const before = getStopRequests();
  const { exited } = await stopSimplewallet();
  return { exited, wanted: getStopRequests() === before + 1 };
}

async function endProgram(program: Program, graceMs: number): Promise<StopResult> {
  const { child, launch } = program;
  const startedAt = performance.now();
  const elapsed = () => Math.round(performance.now() - startedAt);
  // They would delay the application's quit until they time out.
  abortInFlightCalls();
  // Windows has no terminate signal: ending the program there is a kill that saves nothing.
  if (process.platform === "win32") await saveByCall(program, graceMs);
  const hasWorked = createCpuWatch(child.pid);
  let hasExtension = false;
  async function needsMoreMs(): Promise<number> {
    if (hasExtension || graceMs >= EXIT_GRACE_BUSY_MS) return 0;
    hasExtension = true;
    // It may be saving a large wallet, or have lost its node, which the state shows only later.
    const isBusy = (await hasWorked()) || !(await fetchDaemonHeight(launch.daemonAddress));
    return isBusy ? EXIT_GRACE_BUSY_MS - elapsed() : 0;
  }
  const ending = endChild(child, { graceMs, needsMoreMs, tag: "sw" });
  void hasWorked();
  const exited = await ending;
  return { exited, ms: elapsed() };
}

/** While the application quits, the call is repeated for as long as the program works. */
async function saveByCall({ child, rpcUrl, launch }: Program, graceMs: number): Promise<void> {
  // Many companies block PowerShell, which reads the processor time.
  const hasWorked = createCpuWatch(child.pid, 0, readCpuSecondsOnWindows, { ifUnknown: true });
  for (let timeoutMs = graceMs; ; timeoutMs = LONGEST_CALL_MS) {
    const { jwtSecret } = launch;
    const calledAt = performance.now();
    try {
      await jsonRpcCall({ url: rpcUrl, method: "store", timeoutMs, jwtSecret });
      return;
    } catch (error) {
      const wasHeldUp = isAbortError(error) || performance.now() - calledAt > HELD_UP_MS;
      if (wasHeldUp && isQuitting && isAlive(child) && (await hasWorked())) continue;
      console.warn("[sw] store before stop failed:", (error as Error).message);
      return;
    }
  }
}
