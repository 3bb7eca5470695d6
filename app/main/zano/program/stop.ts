// Closes wallets and ends their programs.
//
// A program is | that is                    | its wallet is closed | its wallet is unlocked   | the application quits
// -------------|----------------------------|----------------------|--------------------------|----------------------
// scanning     | it reads the chain, and    | it goes on, and is   | it is taken back at once | it is told to end, and
//              | has saved nothing of that  | told to end later    |                          | goes on until it saves
// idle         | it has read everything     | it is told to end    | it is reused             | it is told to end
// ending       | it was told to end: it     | –                    | it is waited for, and    | –
//              | saves, or finishes a scan  |                      | another one is started   |
import { once } from "node:events";
import { setTimeout as sleep } from "node:timers/promises";
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { endChild, isAlive, sendSignal, waitForExit } from "../../wallet-program/child-process.js";
import { createCpuWatch } from "../../wallet-program/cpu-time.js";
import { readCpuSecondsOnWindows } from "../../wallet-program/windows-tools.js";
import { cancelAutoRestart } from "./auto-restart.js";
import { BUSY_LIMIT_MS, createEndLimit, SAVE_LIMIT_MS } from "./end-limit.js";
import { pendingFullScanActive } from "./full-scan.js";
import {
  getLeftPrograms,
  getLiveProgram,
  getProgram,
  getStopRequests,
  leaveProgram,
  noteStopRequest,
  type Program,
} from "./program.js";
import { abortInFlightCalls, doesNodeAnswer, isAbortError, jsonRpcCall } from "./rpc.js";
import { getSimplewalletState, NO_LIVE_SCAN, setSimplewalletState } from "./state.js";
import { stopSyncMonitor } from "./sync-monitor.js";
import { cancelResumeProbe } from "./wake.js";
import { waitForLastSaves } from "./working-copy.js";

/** The next wallet waits no longer than this for a program that was told to end. */
const LEAVE_AFTER_MS = 2_000;
const ASK_AGAIN_MS = 1_000;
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
 * for the wallet any more, so on Windows the program gets as long as it keeps working. With `keepsScan` the
 * wallet is only closed, and a program that is still busy goes on without it.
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

  if (isQuit || !save) {
    for (const left of getLeftPrograms()) if (left.closedDuringScan) void tellToEnd(left);
  }

  const seen = getSimplewalletState();
  const { status, isScanning = false, isSyncing = false } = seen;
  const program = getLiveProgram();
  if (!program) {
    if (status === "stopping") setSimplewalletState({ status: "stopped" });
    // Its wallet may still be being saved.
    if (save) await waitForLastSaves();
    return { exited: true, ms: 0 };
  }
  const isEnding = underWay?.program === program;
  // A second stop would get the short grace period, since the state no longer shows a scan.
  if (save && isEnding) return underWay!.result;

  setSimplewalletState({ status: "stopping", ...NO_LIVE_SCAN });
  if (!save) {
    sendSignal(program.child, "SIGTERM", "sw");
    return { exited: false, ms: 0 };
  }
  const isBusy = isScanning || isSyncing;
  // A refused program has nothing to save, even if it reads the whole chain again.
  const isOnlyClosed = keepsScan || program.copy.hasForgotten();
  const result = isOnlyClosed ? closeWallet(program, seen) : endProgram(program, isBusy);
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
  await waitForLastSaves();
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
  await waitForLastSaves();
  return { exited, ms: elapsed() };
}

async function closeWallet(program: Program, seen: SimplewalletState): Promise<StopResult> {
  const startedAt = performance.now();
  const { child } = program;
  let exited = false;
  abortInFlightCalls();
  if (program.copy.hasForgotten()) {
    // It has nothing to save, and the log doesn't tell its further refusals from those of the next wallet's program.
    exited = await endChild(child, { graceMs: LEAVE_AFTER_MS, tag: "sw" });
  } else if (mayBeScanning(seen)) {
    void endAfterScan(program, seen);
  } else {
    void tellToEnd(program);
    exited = await waitForExit(child, LEAVE_AFTER_MS);
  }
  if (exited) await waitForLastSaves();
  // Another program may have replaced it meanwhile.
  if (!exited && getProgram() === program) {
    leaveProgram(program);
    setSimplewalletState({ status: "stopped", isSyncing: false });
  }
  return { exited, ms: Math.round(performance.now() - startedAt) };
}

/** A program that accepts its password, but then doesn't answer, has begun a scan that nothing shows yet. */
function mayBeScanning({ passwordVerified, status, ...seen }: SimplewalletState): boolean {
  const isBusy = seen.isScanning || seen.isSyncing || status === "starting";
  return passwordVerified === true && (isBusy || pendingFullScanActive());
}

/** During a scan the program answers no call, so its answer tells that the scan is over. */
async function endAfterScan(program: Program, seen: SimplewalletState): Promise<void> {
  const { child, rpcUrl: url, launch } = program;
  program.closedDuringScan = seen;
  // A program that was taken back and closed again has another record.
  const isWaiting = () => program.closedDuringScan === seen && isAlive(child);
  const ask = () =>
    jsonRpcCall({
      url,
      method: "getaddress",
      timeoutMs: LONGEST_CALL_MS,
      jwtSecret: launch.jwtSecret,
    });
  const isOver = () =>
    ask().then(
      () => true,
      () => false,
    );
  // A long scan outlasts the call or its token.
  while (isWaiting() && !(await isOver())) await sleep(ASK_AGAIN_MS);
  if (isWaiting()) await tellToEnd(program);
}

async function tellToEnd(program: Program): Promise<void> {
  program.closedDuringScan = undefined;
  // Windows has no terminate signal: ending the program there is a kill that saves nothing.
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
