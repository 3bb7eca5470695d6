// Scans of the whole chain: the one that the user asks for in Settings, and the note that one is owed,
// which outlives a restart. Until it has ended, balances and history are only a part.
import type { PendingFullScan } from "../../../bridge/records/configuration.js";
import type { RescanProgress, SimplewalletState } from "../../../bridge/records/zano.js";
import { createLogger } from "../../lib/logger.js";
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { confirmWithPassword } from "../../lib/session/password-confirm.js";
import { isSameWalletFile } from "../../lib/session/same-wallet-file.js";
import type { SyncRecord } from "../../lib/sync/describe-sync.js";
import { formatScanEta } from "../../lib/sync/scan-format.js";
import { describeCurrentSync, paintSyncDetails } from "../../lib/sync/sync-details.js";
import { $, appendLog, setText } from "../../lib/ui/dom.js";
import { refreshHistory } from "../history/refresh.js";
import { loadSettingsIntoView } from "../settings/index.js";
import { getSessionPassword, state } from "../state.js";
import { setConnectionStatus, setUiBusy } from "../views.js";
import { showBaseAddress } from "../wallet/address.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { pickFastestNode } from "./nodes.js";
import { restartWallet } from "./restart.js";

const log = createLogger("wallet");
const tell = (line: string) => appendLog($("logArea"), line);

/** Spares the reports of the backend, several a second, a look into the configuration each. */
let isNoneOwed = false;
let isFinishing = false;

export async function markPendingFullScan(walletFile: string): Promise<void> {
  isNoneOwed = false;
  await writePendingScan({ chain: "zano", walletFile, startedAt: Date.now() });
}

/**
 * For every report of a backend that has caught up with the chain. Answers whether that has ended an
 * owed scan, and then everything is shown anew.
 */
export async function finishPendingFullScan({
  walletHeight,
  daemonHeight,
}: Pick<SimplewalletState, "walletHeight" | "daemonHeight">): Promise<boolean> {
  if (isFinishing || isNoneOwed || !walletHeight || !daemonHeight) return false;
  if (!getSessionPassword()) return false;
  isFinishing = true;
  try {
    if (!(await isScanOwed())) return false;
    isNoneOwed = true;
    await writePendingScan(null);
    await Promise.allSettled([refreshBalance(), refreshHistory(0), showBaseAddress()]);
    tell("Blockchain scan complete. Balances and transaction history are up to date.");
    return true;
  } finally {
    isFinishing = false;
  }
}

export function initRescanUi(): void {
  // The main process notes by itself that a scan is owed.
  zano.onSimplewalletState(({ scanIsFullScan }) => {
    if (scanIsFullScan) isNoneOwed = false;
  });
  $("btnSettingsRescanWallet").addEventListener("click", openRescanDialog);
  $("btnConfirmRescan").addEventListener("click", () => void runWalletRescan());
}

async function writePendingScan(pendingFullScan: PendingFullScan | null): Promise<void> {
  try {
    await saveConfiguration({ pendingFullScan });
  } catch (error) {
    log.warn("the owed scan could not be noted:", (error as Error).message);
  }
}

/** Whether the open wallet is owed a scan. */
async function isScanOwed(): Promise<boolean> {
  const config = await readConfiguration().catch(() => null);
  if (!config) return false;
  const { chain = "zano", walletFile } = config.pendingFullScan ?? {};
  isNoneOwed = !walletFile;
  return (
    chain === "zano" &&
    Boolean(walletFile) &&
    isSameWalletFile(walletFile!, state.currentWalletFile)
  );
}

function openRescanDialog(): void {
  if (!getSessionPassword()) return;
  const { fragile, pct } = describeCurrentSync();
  $("rescanScanLoss").hidden = !fragile && pct === null;
  showProblem("");
  setRunning(false);
  $<HTMLDialogElement>("rescanDialog").showModal();
}

function showProblem(text: string): void {
  setText($("rescanProblem"), text);
  $("rescanProblem").hidden = !text;
}

/** The scan can't be interrupted once it has begun, so the dialog stays until it has ended. */
function setRunning(isRunning: boolean): void {
  $<HTMLDialogElement>("rescanDialog").closedBy = isRunning ? "none" : "closerequest";
  $("rescanProgressRow").hidden = !isRunning;
  for (const id of ["btnRescanCancel", "btnConfirmRescan"]) {
    $<HTMLButtonElement>(id).disabled = isRunning;
  }
}

async function runWalletRescan(): Promise<void> {
  const { currentWalletFile } = state;
  const password = getSessionPassword();
  const prompt = { getPassword: getSessionPassword, getWalletFile: () => state.currentWalletFile };
  if (!password || !(await confirmWithPassword({ ...prompt, force: true }))) return;

  setUiBusy(true, "Rescanning the wallet…");
  state.intentionalBackendStop = true;
  state.rescanInProgress = true;
  showProblem("");
  setRunning(true);
  say("Preparing…");
  showScan();
  const problem = await scan(currentWalletFile, password);

  // Before the start, whose reports then count again.
  state.rescanInProgress = false;
  // A wallet without its program would be worse than one that was not read again.
  const restartProblem = await restartWallet().then(
    () => "",
    (error: Error) => `Could not restart the wallet backend: ${error.message}`,
  );
  setRunning(false);
  setUiBusy(false);
  const problems = [problem, restartProblem].filter(Boolean).join("\n");
  if (!problems) return $<HTMLDialogElement>("rescanDialog").close();
  tell(problems);
  showProblem(problems);
}

function say(text: string): void {
  setText($("rescanProgressText"), text);
}

/** While the backend is stopped nobody else tells how it goes. */
function showScan(record: SyncRecord = {}): void {
  setConnectionStatus({ phase: "scanning", pct: record.scanPct });
  paintSyncDetails({ ...record, status: "running", isScanning: true, scanIsFullScan: true });
}

/** Runs while the backend is stopped. Answers what went wrong, or "". */
async function scan(walletFile: string, password: string): Promise<string> {
  const unsubscribe = zano.onWalletRescanProgress(showProgress);
  try {
    const daemonAddress = await chooseNode();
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

function showProgress(progress: RescanProgress): void {
  say(describeProgress(progress));
  showScan({
    scanPct: progress.pct,
    scanEtaMs: progress.etaMs,
    walletHeight: progress.height,
    transfersCount: progress.transferCount || null,
  });
}

function describeProgress({ pct, etaMs, height, transferCount }: RescanProgress): string {
  const parts = [
    pct === null ? "" : `${pct}%`,
    formatScanEta(etaMs),
    height ? `block ${height.toLocaleString()}` : "",
    transferCount ? `${transferCount} transaction${transferCount === 1 ? "" : "s"} found` : "",
  ].filter(Boolean);
  return parts.length ? `Scanning — ${parts.join(" · ")}` : "Scanning the blockchain…";
}

/** The user's own choice of a node stays. */
async function chooseNode(): Promise<string> {
  const { autoSelectNode, daemonAddress } = await readConfiguration();
  if (!autoSelectNode) return daemonAddress;
  say("Finding the fastest node…");
  const fastest = await pickFastestNode();
  if (!fastest || fastest === daemonAddress.trim()) return daemonAddress;
  await saveConfiguration({ daemonAddress: fastest });
  tell(`Fastest node selected (${fastest}).`);
  await loadSettingsIntoView().catch(() => {});
  return fastest;
}
