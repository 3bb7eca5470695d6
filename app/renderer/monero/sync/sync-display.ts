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
import { hasReadAll, isCaughtUp } from "./is-caught-up.js";

/** The wallet program's message, which arrives before the node counts as unreachable. */
const NO_NODE = /no connection to daemon/i;

/** While no wallet is open, the program's own state says nothing about one. */
let lockedPhase: "connecting" | "locked" = "locked";
let reports = 0;

/** Shows the program's current state, and then every change. */
export function initSyncDisplay(): void {
  initSyncDetails({ onRetry: retrySyncNow });
  monero.onState((program) => {
    reports += 1;
    handleReport(program);
  });
  onSyncChange(render);
  // The last report may have been about another wallet.
  onSessionChange(() => void askProgram());
  void askProgram();
}

/** "connecting" while a wallet is being opened, "locked" if that failed or it was closed. */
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
  // The program may have been lost just before.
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
  // New blocks may contain a payment, and confirm earlier ones.
  if (!wasScanning && walletHeight && walletHeight !== program.walletHeight) void updateWallet();
}

/** What was shown during a scan was incomplete. */
async function showReadWallet(hasJustEnded: boolean): Promise<void> {
  const { walletHeight, daemonHeight } = state.program;
  if (!walletHeight) return;
  const hasFinished = await finishPendingFullScan({ walletHeight, daemonHeight });
  if ((hasFinished || hasJustEnded) && isUnlocked()) await renderWallet();
}

/** The wallet is reading blocks, so any other call has to wait. */
function isScanInProgress(): boolean {
  return Boolean(state.program.isScanning) || isRefreshInFlight();
}

function render(): void {
  const record = isUnlocked() ? describeOpenWallet(state.program) : describeLocked();
  const { pct, stale, tone } = paintSyncDetails(record, nodeLabelOf(state.program));
  const bar = $("sidebarSyncBar");
  bar.classList.toggle("status-connecting", stale || tone === "warn");
  // The bar stays still unless progress is known.
  if (pct !== null) return;
  if (stale) bar.style.setProperty("--sync-pct", "0%");
  else bar.style.removeProperty("--sync-pct");
}

function describeLocked(): SyncRecord {
  return lockedPhase === "connecting" ? { status: "starting" } : { isLocked: true };
}

function describeOpenWallet(program: MoneroState): SyncRecord {
  if (program.status !== "running") return program;
  if (program.fileFault === "gone") return { ...program, hasLostFiles: true };
  if (program.nodeUnreachable) return { ...program, nodeProbe: "unreachable" };
  const { walletHeight, chainProblem } = program;
  if (chainProblem) return { ...program, syncProblem: chainProblem };
  // The page knows about its own refresh before the program reports a scan.
  if (program.isScanning || (isRefreshInFlight() && walletHeight && !isCaughtUp(program))) {
    return { ...program, isScanning: true };
  }
  // The main process also triggers reading new blocks, and may have succeeded since.
  const syncProblem = hasReadAll(program) ? "" : getSyncProblem();
  if (NO_NODE.test(syncProblem)) return { ...program, nodeProbe: "unreachable" };
  return { ...program, syncProblem };
}

function nodeLabelOf({ daemonAddress }: MoneroState): string | undefined {
  if (!daemonAddress) return undefined;
  return KNOWN_NODES.find(({ address }) => address === daemonAddress)?.label ?? daemonAddress;
}
