// Scans of the whole chain: those that the user starts in Settings, and the end of one that was still pending.
import type { RescanProgress } from "../../../contract/records/zano.js";
import { readConfiguration } from "../../lib/page/configuration.js";
import { isSameWalletFile } from "../../lib/page/same-wallet-file.js";
import { workUnattended } from "../../lib/page/unattended-work.js";
import { PAYMENT_OUT_TEXT } from "../../lib/session/close-question.js";
import type { SyncRecord } from "../../lib/sync/describe-sync.js";
import { formatScanEta } from "../../lib/sync/scan-format.js";
import { paintSyncDetails } from "../../lib/sync/sync-details.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { type ChainHeights, createPendingFullScan } from "../../lib/wallet-program/full-scan.js";
import { initRescanDialog, type RescanRequest } from "../../lib/wallet-program/rescan-dialog.js";
import { refreshHistory } from "../history/refresh.js";
import { loadSettingsIntoView } from "../settings/index.js";
import { currentWallet, isUnlocked, onSessionChange, state } from "../state.js";
import { setConnectionStatus, setUiBusy } from "../views.js";
import { showBaseAddress } from "../wallet/address.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { saveFastestNode } from "./nodes.js";
import { resumeWallet } from "./restart.js";

const tell = (line: string) => appendLog($("logArea"), line);

const fullScan = createPendingFullScan({
  chain: "zano",
  session: { isUnlocked, onSessionChange },
  isOpenWallet: (walletFile) => isSameWalletFile(walletFile, state.currentWalletFile),
});

export const { findDueRescan } = fullScan;

/** Returns whether a pending scan has ended. If so, everything has been refreshed. */
export async function finishPendingFullScan(heights: ChainHeights): Promise<boolean> {
  if (!(await fullScan.finishPendingFullScan(heights))) return false;
  await Promise.allSettled([refreshBalance(), refreshHistory(0), showBaseAddress()]);
  tell("Blockchain scan complete. Balances and transaction history are up to date.");
  return true;
}

export function initRescanUi(): void {
  // The main process itself records a pending scan.
  zano.onSimplewalletState(({ scanIsFullScan }) => {
    if (scanIsFullScan) fullScan.invalidatePendingScanCache();
  });
  initRescanDialog({
    ...currentWallet,
    // Closing the window would end the scan, which saves nothing before its end.
    rescan: (request) => workUnattended(() => runWalletRescan(request)),
  });
}

/** Returns what went wrong, or "". */
async function runWalletRescan(request: RescanRequest): Promise<string> {
  if (state.sendInProgress) return PAYMENT_OUT_TEXT;
  setUiBusy(true, "Rescanning the wallet…");
  state.intentionalBackendStop = true;
  state.rescanInProgress = true;
  request.say("Preparing…");
  showScan();
  const problem = await scan(request);

  // Reset this before the restart, whose reports must count again.
  state.rescanInProgress = false;
  // Restart even after a failed scan: a wallet without its program is worse than one that wasn't
  // rescanned.
  const restartProblem = await resumeWallet().then(
    () => "",
    (error: Error) => `Could not restart the wallet backend: ${error.message}`,
  );
  setUiBusy(false);
  const problems = [problem, restartProblem].filter(Boolean).join("\n");
  if (problems) tell(problems);
  return problems;
}

/** Nothing else reports the progress while the backend is stopped. */
function showScan(record: SyncRecord = {}): void {
  setConnectionStatus({ phase: "scanning", pct: record.scanPct });
  const { daemonHeight } = state;
  const scan = { status: "running", isScanning: true, scanIsFullScan: true } as const;
  paintSyncDetails({ ...record, ...scan, daemonHeight });
}

/** Runs while the backend is stopped. Returns what went wrong, or "". */
async function scan({ walletFile, password, say }: RescanRequest): Promise<string> {
  const unsubscribe = zano.onWalletRescanProgress((progress) => {
    say(describeProgress(progress));
    showScan({
      scanPct: progress.pct,
      scanEtaMs: progress.etaMs,
      walletHeight: progress.height,
      transfersCount: progress.transferCount || null,
    });
  });
  try {
    const daemonAddress = await chooseNode(say);
    say("Stopping the wallet backend…");
    await zano.walletRescan({ walletFile, password, daemonAddress });
    say("Scan complete. Restarting the wallet…");
    return "";
  } catch (error) {
    return `Rescan failed: ${(error as Error).message}`;
  } finally {
    unsubscribe();
  }
}

function describeProgress({ pct, etaMs, height, transferCount }: RescanProgress): string {
  const parts = [
    pct === null ? "" : `${pct}%`,
    formatScanEta(etaMs),
    height ? `block ${height.toLocaleString("en-US")}` : "",
    transferCount ? `${transferCount} transaction${transferCount === 1 ? "" : "s"} found` : "",
  ].filter(Boolean);
  return parts.length ? `Scanning — ${parts.join(" · ")}` : "Scanning the blockchain…";
}

/** Never replaces a node that the user chose. */
async function chooseNode(say: RescanRequest["say"]): Promise<string> {
  const { autoSelectNode } = await readConfiguration();
  if (autoSelectNode) say("Finding the fastest node…");
  const fastest = await saveFastestNode();
  if (fastest) {
    tell(`Fastest node selected (${fastest}).`);
    await loadSettingsIntoView().catch(() => {});
  }
  return (await readConfiguration()).daemonAddress;
}
