// Sleep is the usual way in which the wallet program dies unnoticed or loses its link to the node.
import { type WalletInfo, walletHeightOf } from "./evidence.js";
import { getLiveProgram, type Program } from "./program.js";
import {
  evaluateResumeProbe,
  RESUME_NAP_THRESHOLD_MS,
  RESUME_PROBE_DELAY_MS,
  RESUME_PROBE_GAP_MS,
  type ResumeSample,
} from "./resume-check.js";
import { fetchNodeChain, jsonRpcCall } from "./rpc.js";
import { getSimplewalletState, NO_LIVE_SCAN, sendStateNow, setSimplewalletState } from "./state.js";
import { getSyncMonitor } from "./sync-monitor.js";

const WALLET_TIMEOUT_MS = 10_000;

/** The number of the newest probe; older ones give up. */
let newestProbe = 0;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms).unref());

export function cancelResumeProbe(): void {
  newestProbe += 1;
}

/** `napMs` is 0 when it isn't known how long the machine slept. */
export function handleSystemResume(napMs: number): void {
  const program = getLiveProgram();
  const { status } = getSimplewalletState();
  if (!program && (status === "running" || status === "starting")) {
    setSimplewalletState({ status: "stopped", isSyncing: false, ...NO_LIVE_SCAN });
    return;
  }
  getSyncMonitor()?.noteWake();
  sendStateNow();
  if (!program || status !== "running" || !(napMs > RESUME_NAP_THRESHOLD_MS)) return;
  runResumeProbe(program, napMs).catch((error: Error) => {
    console.warn("[sw] resume probe failed:", error.message);
  });
}

/** Two samples find a dead link long before the monitor can be sure of it. */
async function runResumeProbe(program: Program, napMs: number): Promise<void> {
  cancelResumeProbe();
  const probe = newestProbe;
  const isCancelled = () => probe !== newestProbe || getLiveProgram() !== program;

  const samples: ResumeSample[] = [];
  for (const delayMs of [RESUME_PROBE_DELAY_MS, RESUME_PROBE_GAP_MS]) {
    await pause(delayMs);
    if (isCancelled()) return;
    samples.push(await takeSample(program));
    if (isCancelled()) return;
  }
  if (evaluateResumeProbe({ napMs, samples }) !== "stale-link") return;
  const [first, second] = samples;
  console.warn(
    `[sw] resume probe: daemon link stale after ${Math.round(napMs / 1000)}s nap ` +
      `(wallet frozen at ${first!.walletHeight}, daemon at ${second!.daemonHeight})`,
  );
  setSimplewalletState({ daemonLinkDown: true, resumeStale: true });
}

async function takeSample({ rpcUrl, launch }: Program): Promise<ResumeSample> {
  const walletHeight = await askWalletHeight(rpcUrl);
  const { daemonHeight } = await fetchNodeChain(launch.daemonAddress);
  return { walletHeight, daemonHeight };
}

async function askWalletHeight(url: string): Promise<number | null> {
  try {
    const call = { url, method: "get_wallet_info", params: {}, timeoutMs: WALLET_TIMEOUT_MS };
    return walletHeightOf((await jsonRpcCall(call)).result as WalletInfo);
  } catch {
    return null;
  }
}
