// Keeps the page in step with what the wallet program reports.
import type { MoneroState } from "../../../contract/records/monero.js";
import type { SyncRecord } from "../../lib/sync/describe-sync.js";
import { initSyncDetails, paintSyncDetails } from "../../lib/sync/sync-details.js";
import { $ } from "../../lib/ui/dom.js";
import { renderBalanceFigures } from "../accounts/accounts.js";
import { getSyncProblem, isRefreshInFlight, onSyncChange } from "../backend/refresh.js";
import { noteProgramReport, retrySyncNow } from "../backend/restart.js";
import { KNOWN_NODES } from "../constants.js";
import { redrawHistory } from "../history/rows.js";
import { finishPendingFullScan } from "../rescan.js";
import { isUnlocked, onSessionChange, state } from "../state.js";
import { renderWallet, updateWallet } from "../wallet/render-wallet.js";
import { isCaughtUp } from "./is-caught-up.js";

/** The wallet program's words, which come before the node counts as unreachable. */
const NO_NODE = /no connection to daemon/i;

/** While no wallet is open, the program's own state says nothing of one. */
let lockedPhase: "connecting" | "locked" = "locked";
let reports = 0;

/** Shows the program as it is now, and then every change. */
export function initSyncDisplay(): void {
  initSyncDetails({ onRetry: retrySyncNow });
  monero.onState((program) => {
    reports += 1;
    handleReport(program);
  });
  onSyncChange(render);
  // What was reported last may have been of another wallet.
  onSessionChange(() => void askProgram());
  void askProgram();
}

/** For a wallet that is about to open, and for one that was closed or didn't. */
export function setConnectionPhase(phase: typeof lockedPhase): void {
  lockedPhase = phase;
  render();
}

async function askProgram(): Promise<void> {
  render();
  const reportsBefore = reports;
  const program = await monero.state().catch(() => null);
  if (!program || reports !== reportsBefore) return;
  state.program = program;
  render();
  // The wallet may have lost it just before.
  noteProgramReport(program);
}

function handleReport(program: MoneroState): void {
  const wasScanning = isScanInProgress();
  const { walletHeight } = state.program;
  state.program = program;
  render();
  noteProgramReport(program);
  if (!isUnlocked()) return;
  renderBalanceFigures();
  redrawHistory();
  if (isScanInProgress()) return;
  void showReadWallet(wasScanning);
  // New blocks may hold a payment, and confirm those before.
  if (!wasScanning && walletHeight && walletHeight !== program.walletHeight) void updateWallet();
}

/** What was shown during a scan was only a part. */
async function showReadWallet(hasJustEnded: boolean): Promise<void> {
  const { walletHeight, daemonHeight } = state.program;
  if (!walletHeight) return;
  const hasFinished = await finishPendingFullScan({ walletHeight, daemonHeight });
  if ((hasFinished || hasJustEnded) && isUnlocked()) await renderWallet();
}

/** The wallet reads blocks, so that whatever else it is asked for waits. */
function isScanInProgress(): boolean {
  return Boolean(state.program.isScanning) || isRefreshInFlight();
}

function render(): void {
  const record = isUnlocked() ? describeOpenWallet(state.program) : describeLocked();
  const { pct, stale, tone } = paintSyncDetails(record, nodeLabelOf(state.program));
  const bar = $("sidebarSyncBar");
  bar.classList.toggle("status-connecting", stale || tone === "warn");
  // Nothing moves where nothing is known to move.
  if (pct !== null) return;
  if (stale) bar.style.setProperty("--sync-pct", "0%");
  else bar.style.removeProperty("--sync-pct");
}

function describeLocked(): SyncRecord {
  return lockedPhase === "connecting" ? { status: "starting" } : { isLocked: true };
}

function describeOpenWallet(program: MoneroState): SyncRecord {
  const record: SyncRecord = { ...program, keepsScan: true };
  if (program.status !== "running") return record;
  if (program.nodeUnreachable) return { ...record, nodeProbe: "unreachable" };
  const { walletHeight, daemonHeight } = program;
  // The page knows of its own refresh before the program has told that it scans.
  if (program.isScanning || (isRefreshInFlight() && walletHeight && !isCaughtUp(program))) {
    return { ...record, isScanning: true };
  }
  // The main process has new blocks read too, and may have succeeded since.
  const hasAll = walletHeight && daemonHeight && walletHeight >= daemonHeight;
  const syncProblem = hasAll ? "" : getSyncProblem();
  if (NO_NODE.test(syncProblem)) return { ...record, nodeProbe: "unreachable" };
  return { ...record, syncProblem };
}

function nodeLabelOf({ daemonAddress }: MoneroState): string | undefined {
  if (!daemonAddress) return undefined;
  return KNOWN_NODES.find(({ address }) => address === daemonAddress)?.label ?? daemonAddress;
}
