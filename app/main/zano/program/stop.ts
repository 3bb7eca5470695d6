import { endChild, sendSignal } from "../../wallet-program/child-process.js";
import { createCpuWatch } from "../../wallet-program/cpu-time.js";
import { cancelAutoRestart } from "./auto-restart.js";
import { getLiveProgram, getStopRequests, noteStopRequest, type Program } from "./program.js";
import { abortInFlightCalls, fetchDaemonHeight, jsonRpcCall } from "./rpc.js";
import { getSimplewalletState, NO_LIVE_SCAN, setSimplewalletState } from "./state.js";
import { stopSyncMonitor } from "./sync-monitor.js";
import { cancelResumeProbe } from "./wake.js";

/** A kill while the program saves its cache makes the next unlock scan the chain from scratch. */
const EXIT_GRACE_MS = 6_000;
/** A program hears the signal only between two batches of blocks, or two tries to reach its node. */
const EXIT_GRACE_BUSY_MS = 30_000;

export interface StopResult {
  exited: boolean;
  /** From the signal to this answer. */
  ms: number;
}

let underWay: { program: Program; result: Promise<StopResult> } | null = null;

/**
 * Ends the wallet program and lets it save. The signal is sent before the first wait. Without `save`
 * the answer comes right after it, for a caller that has no time left.
 */
export async function stopSimplewallet({ save = true } = {}): Promise<StopResult> {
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
  // A second stop would have the short grace, since the record no longer speaks of a scan.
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

/** Ends the program to start another; `wanted` is false when someone else asked for a stop meanwhile. */
export async function stopForRestart(): Promise<{ exited: boolean; wanted: boolean }> {
  const before = getStopRequests();
  const { exited } = await stopSimplewallet();
  return { exited, wanted: getStopRequests() === before + 1 };
}

async function endProgram(program: Program, graceMs: number): Promise<StopResult> {
  const { child, launch } = program;
  const startedAt = performance.now();
  const elapsed = () => Math.round(performance.now() - startedAt);
  // They would sit on their time-outs while the application wants to quit.
  abortInFlightCalls();
  // Windows has no terminate signal: ending the program there is a kill that saves nothing.
  if (process.platform === "win32") await saveByCall(program, graceMs);
  const hasWorked = createCpuWatch(child.pid);
  let hasExtension = false;
  async function needsMoreMs(): Promise<number> {
    if (hasExtension || graceMs >= EXIT_GRACE_BUSY_MS) return 0;
    hasExtension = true;
    // It may save a large wallet, and the record learns late that the node has gone away.
    const isBusy = (await hasWorked()) || !(await fetchDaemonHeight(launch.daemonAddress));
    return isBusy ? EXIT_GRACE_BUSY_MS - elapsed() : 0;
  }
  const ending = endChild(child, {
    graceMs: Math.max(0, graceMs - elapsed()),
    needsMoreMs,
    tag: "sw",
  });
  void hasWorked();
  const exited = await ending;
  return { exited, ms: elapsed() };
}

async function saveByCall({ rpcUrl, launch }: Program, timeoutMs: number): Promise<void> {
  const { jwtSecret } = launch;
  try {
    await jsonRpcCall({ url: rpcUrl, method: "store", timeoutMs, jwtSecret });
  } catch (error) {
    console.warn("[sw] store before stop failed:", (error as Error).message);
  }
}
