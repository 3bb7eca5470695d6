import { once } from "node:events";
import { endChild, isAlive, sendSignal, waitForExit } from "../../wallet-program/child-process.js";
import { createCpuWatch } from "../../wallet-program/cpu-time.js";
import { readCpuSecondsOnWindows } from "../../wallet-program/windows-tools.js";
import { cancelAutoRestart } from "./auto-restart.js";
import { BUSY_LIMIT_MS, createEndLimit, SAVE_LIMIT_MS } from "./end-limit.js";
import { pendingFullScanActive } from "./full-scan.js";
import {
  getLeftPrograms,
  getLiveProgram,
  getStopRequests,
  leaveProgram,
  noteStopRequest,
  type Program,
} from "./program.js";
import { abortInFlightCalls, doesNodeAnswer, isAbortError, jsonRpcCall } from "./rpc.js";
import { getSimplewalletState, NO_LIVE_SCAN, setSimplewalletState } from "./state.js";
import { stopSyncMonitor } from "./sync-monitor.js";
import { cancelResumeProbe } from "./wake.js";

/** With `keepsScan`, the next wallet waits no longer than this. */
const LEAVE_AFTER_MS = 2_000;
/** A call refused after this long was held up by a scan, and its token may have expired meanwhile. */
const HELD_UP_MS = 30_000;
/** `fetch` itself gives up after five minutes. */
const LONGEST_CALL_MS = 240_000;

interface StopOptions {
  save?: boolean;
  isQuit?: boolean;
  keepsScan?: boolean;
}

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
 * for the wallet any more, so on Windows the program gets as long as it keeps working. With `keepsScan` a
 * program that is still busy goes on by itself: it saves nothing before its scan is complete.
 */
export async function stopSimplewallet({
  save = true,
  isQuit = false,
  keepsScan = false,
}: StopOptions = {}): Promise<StopResult> {
  isQuitting ||= isQuit;
  noteStopRequest();
  cancelAutoRestart();
  stopSyncMonitor();
  cancelResumeProbe();

  const { status, isScanning = false, isSyncing = false } = getSimplewalletState();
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
  const isBusy = isScanning || isSyncing;
  const result = keepsScan ? letProgramEnd(program) : endProgram(program, isBusy);
  const stop = { program, result };
  underWay = stop;
  await result;
  if (underWay === stop) underWay = null;
  return result;
}

/** Only Windows needs it: there the programs end with the application, elsewhere they go on without it. */
export async function waitForLeftPrograms(): Promise<void> {
  if (process.platform !== "win32") return;
  await Promise.all(getLeftPrograms().map(({ child }) => once(child, "exit")));
}

/** Ends the program to start another; `wanted` is false when another caller requested a stop meanwhile. */
export async function stopForRestart(): Promise<{ exited: boolean; wanted: boolean }> {
  const before = getStopRequests();
  const { exited } = await stopSimplewallet();
  return { exited, wanted: getStopRequests() === before + 1 };
}

async function endProgram(program: Program, isBusy: boolean): Promise<StopResult> {
  const { child, launch } = program;
  const startedAt = performance.now();
  const elapsed = () => Math.round(performance.now() - startedAt);
  // They would delay the application's quit until they time out.
  abortInFlightCalls();
  // Windows has no terminate signal: ending the program there is a kill that saves nothing.
  if (process.platform === "win32") {
    const hasTime = isBusy && (await doesNodeAnswer(launch.daemonAddress));
    await saveByCall(program, hasTime ? BUSY_LIMIT_MS : SAVE_LIMIT_MS);
  }
  // After a quit the program goes on by itself. Otherwise the user has agreed to lose the scan, or the program is stuck.
  const isScanKept = () => isQuitting && pendingFullScanActive(launch.walletFile);
  const getLimitMs = createEndLimit(launch.daemonAddress, isScanKept);
  const hasWorked = createCpuWatch(child.pid);
  async function needsMoreMs(waitedMs: number): Promise<number> {
    const leftMs = Math.min(getLimitMs() - waitedMs, BUSY_LIMIT_MS);
    const isUseful = isBusy || isScanKept() || (await hasWorked());
    return isUseful && leftMs > 0 ? leftMs : 0;
  }
  const ending = endChild(child, { graceMs: SAVE_LIMIT_MS, needsMoreMs, tag: "sw" });
  void hasWorked();
  const exited = await ending;
  return { exited, ms: elapsed() };
}

async function letProgramEnd(program: Program): Promise<StopResult> {
  const { child } = program;
  const startedAt = performance.now();
  abortInFlightCalls();
  void saveAndSignal(program);
  const exited = await waitForExit(child, LEAVE_AFTER_MS);
  if (!exited) {
    leaveProgram(program);
    setSimplewalletState({ status: "stopped", isSyncing: false });
  }
  return { exited, ms: Math.round(performance.now() - startedAt) };
}

async function saveAndSignal(program: Program): Promise<void> {
  if (process.platform === "win32") await saveByCall(program, LONGEST_CALL_MS);
  sendSignal(program.child, "SIGTERM", "sw");
}

/** When nothing waits for the program, the call is repeated for as long as the program works. */
async function saveByCall(program: Program, graceMs: number): Promise<void> {
  const { child, rpcUrl, launch } = program;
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
      const hasTime = isQuitting || getLeftPrograms().includes(program);
      if (wasHeldUp && hasTime && isAlive(child) && (await hasWorked())) continue;
      console.warn("[sw] store before stop failed:", (error as Error).message);
      return;
    }
  }
}
