import { endChild, isAlive, sendSignal } from "../../wallet-program/child-process.js";
import { createCpuWatch } from "../../wallet-program/cpu-time.js";
import { hasLostBlocks } from "../lost-blocks.js";
import { killIfFilesLost } from "../open-files.js";
import { abortInFlightRequests, jsonRpcCall } from "../rpc/calls.js";
import { getLiveProgram, noteStopRequest, type Program } from "../running-program.js";
import { setMoneroState } from "../state.js";
import { stopSyncMonitor } from "../sync/monitor.js";
import { inTurn } from "../turns.js";

/** On Windows, this is the only chance to save: ending a program there means killing it. */
const STORE_ON_STOP_TIMEOUT_MS = process.platform === "win32" ? 60_000 : 5_000;
/** Extended as long as the program is working: killing it would lose what it has read of the chain. */
const EXIT_GRACE_MS = 6_000;

export interface StopResult {
  exited: boolean;
  /** The time from the request to this result. */
  ms: number;
}

let underWay: { program: Program; result: Promise<StopResult> } | null = null;

/**
 * Ends the wallet program and lets it save, once a pending payment is done. Without `save`, the program is told
 * to end before anything is awaited, for a caller that has no time left.
 */
export async function stopMoneroWalletRpc({ save = true } = {}): Promise<StopResult> {
  noteStopRequest();
  stopSyncMonitor();
  const program = getLiveProgram();
  if (!program) {
    setMoneroState({ status: "stopped", rpcUrl: null });
    return { exited: true, ms: 0 };
  }
  setMoneroState({ status: "stopping" });
  if (!save) {
    killIfFilesLost(program);
    sendSignal(program.child, "SIGTERM", "monero");
    return { exited: false, ms: 0 };
  }
  if (underWay?.program !== program) underWay = { program, result: endProgram(program) };
  return underWay.result;
}

async function endProgram(program: Program): Promise<StopResult> {
  const { child, link } = program;
  const startedAt = performance.now();
  const exited = await inTurn(async () => {
    // Otherwise the program wouldn't respond until it has read the whole chain.
    link.cut();
    abortInFlightRequests();
    if (program.isReady) await store(program);
    if (!isAlive(child)) return true;
    killIfFilesLost(program);
    const hasWorked = createCpuWatch(child.pid);
    void hasWorked();
    const needsMoreMs = async () => ((await hasWorked()) ? EXIT_GRACE_MS : 0);
    return endChild(child, { graceMs: EXIT_GRACE_MS, needsMoreMs, tag: "monero" });
  });
  return { exited, ms: Math.round(performance.now() - startedAt) };
}

async function store(program: Program): Promise<void> {
  const timeoutMs = STORE_ON_STOP_TIMEOUT_MS;
  try {
    // The program also saves when it is told to end.
    if (await hasLostBlocks(program, timeoutMs)) sendSignal(program.child, "SIGKILL", "monero");
    else await jsonRpcCall({ url: program.rpcUrl, method: "store", timeoutMs });
  } catch (error) {
    console.warn("[monero] store before stop failed:", (error as Error).message);
  }
}
