// Keeps the page in step with what the wallet backend reports.
import { describeMissedUpgrade } from "../../../contract/newest-version.js";
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { isSameWalletFile } from "../../lib/page/same-wallet-file.js";
import type { SyncRecord } from "../../lib/sync/describe-sync.js";
import { paintSyncDetails } from "../../lib/sync/sync-details.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { FILE_NOTICES } from "../../lib/wallet-program/file-notices.js";
import { showSleepDisconnectNotice } from "../../lib/wallet-program/sleep-notice.js";
import { refreshHistory } from "../history/refresh.js";
import { redrawHistory } from "../history/rows.js";
import { lockPage } from "../session/lock.js";
import { showMessage } from "../session/unlock-prompt.js";
import { getSessionPassword, isUnlocked, onSessionChange, state } from "../state.js";
import { cancelWarmup, isUnlockInProgress } from "../unlock-state.js";
import { setConnectionStatus, setStatus } from "../views.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { streamBackendOutput } from "./backend-log.js";
import { keepsNode } from "./node-failover.js";
import { knownNodes } from "./nodes.js";
import { nodeLabelOf, startDaemonPreflight, stopDaemonPreflight } from "./preflight.js";
import { isNodeSilent, isWalletUnread, noteProgramState } from "./program-state.js";
import { noteReadHeight } from "./read-height.js";
import { findDueRescan, finishPendingFullScan } from "./rescan.js";
import { getStartProblem, keepProgramRunning } from "./restart.js";
import { noteLiveBackend } from "./start-stop.js";
import { noteStateBroadcast } from "./sync-freshness.js";

const SLEEP_NOTICE = "Wallet backend disconnected while your computer slept. Unlock to reconnect.";

const tell = (line: string) => appendLog($("logArea"), line);

let last: SimplewalletState = { status: "stopped" };
let isLinkDownLogged = false;

const DISPLAYS = {
  running: showRunning,
  starting: showTransition,
  stopping: showTransition,
  stopped: showStopped,
};

/** Shows the backend's current state, and then every change. */
export async function initBackendDisplay(): Promise<void> {
  let isKnown = false;
  zano.onSimplewalletState((backend) => {
    isKnown = true;
    handleBackendState(backend);
  });
  const backend = await zano.simplewalletState().catch(() => last);
  if (!isKnown) handleBackendState(backend);
  // Nothing more is reported after a wrong password.
  onSessionChange(() => {
    if (!isUnlocked() && last.status === "stopped") void startDaemonPreflight();
  });
}

function handleBackendState(backend: SimplewalletState): void {
  const before = last;
  last = backend;
  const wasUnread = isWalletUnread();
  const wasNodeSilent = isNodeSilent();
  noteProgramState(backend);
  const { status } = backend;
  const hasStopped = status === "stopped" && before.status !== "stopped";
  // The preflight describes the node only while no backend does.
  stopDaemonPreflight();
  noteStateBroadcast(backend);
  noteReadHeight(backend);
  // The rescan shows its own progress, and holds the wallet file.
  if (state.rescanInProgress) return;

  if (status === "running" || status === "starting") noteLiveBackend();
  if (status !== "running") cancelWarmup();
  const isLost = hasStopped || (status === "running" && backend.resumeStale);
  const isUnexpected = !state.intentionalBackendStop && !isUnlockInProgress();
  // Its new name is known a moment after the program has ended.
  const isNews = hasStopped || (status === "stopped" && backend.keptAs !== before.keptAs);
  if (isNews && backend.fileFault && !isUnlockInProgress()) closeLostWallet(backend);
  else if (isLost && isUnexpected && !getSessionPassword()) {
    showSleepDisconnectNotice(SLEEP_NOTICE);
  }

  streamBackendOutput(backend);
  if (hasStopped) explainEnd(backend);
  keepProgramRunning(backend);
  if (isWalletUnread() !== wasUnread) void showReadWallet();
  if (isNodeSilent() !== wasNodeSilent) redrawHistory();
  DISPLAYS[status](backend, Boolean(before.isScanning && !backend.isScanning));
  // The buttons reflect the program, not its connection.
  setStatus(status);
}

/** What the page shows isn't the wallet that the next unlock opens. */
function closeLostWallet({ walletFile = "", fileFault, keptAs }: SimplewalletState): void {
  if (!isSameWalletFile(walletFile, state.currentWalletFile)) return;
  if (isUnlocked()) lockPage();
  const place = keptAs ? ` The wallet that was open is now “${keptAs}”.` : "";
  showMessage(FILE_NOTICES[fileFault!] + place);
}

function explainEnd({ lastError, lastExitCode }: SimplewalletState): void {
  if (lastError) tell(`simplewallet error: ${lastError}`);
  if (lastExitCode) tell(`simplewallet exit code: ${lastExitCode}`);
}

function showRunning(backend: SimplewalletState, hasScanEnded: boolean): void {
  if (backend.daemonLinkDown) return void showLinkDown(backend);
  isLinkDownLogged = false;
  state.daemonHeight = backend.daemonHeight || state.daemonHeight;
  const isHeard = backend.walletHeight || backend.isScanning;
  if (!backend.daemonHeight || !isHeard) {
    setConnectionStatus({ phase: "connecting" });
  } else if (backend.isScanning) {
    state.walletHeight = backend.walletHeight || state.walletHeight;
    const reason = backend.missesUpgrade ? describeMissedUpgrade("zano") : "";
    setConnectionStatus({ phase: "scanning", gate: backend.scanConfident, reason });
  } else {
    setConnectionStatus({ phase: "connected" });
    void repaintAfterScan(backend, hasScanEnded);
    if (!isNodeBehind(backend)) void showNeededRescan(backend);
  }
  void paintDetails({ ...backend, isNodeBehind: isNodeBehind(backend) });
}

const isNodeBehind = ({ daemonHeight }: SimplewalletState) =>
  knownNodes.isFarBehind({ ok: true, height: daemonHeight ?? 0 });

async function showLinkDown(backend: SimplewalletState): Promise<void> {
  setConnectionStatus({ phase: "connecting" });
  void paintDetails(backend);
  if (isLinkDownLogged) return;
  isLinkDownLogged = true;
  if (!backend.daemonHeight) {
    return tell(
      "The Zano node doesn't answer. Check your internet connection; the wallet keeps trying.",
    );
  }
  const [wallet, network] = [backend.walletHeight, backend.daemonHeight].map((height) =>
    (height ?? 0).toLocaleString("en-US"),
  );
  const outlook = (await keepsNode())
    ? "when the node is back"
    : "automatically and switches nodes if this one stays unreachable";
  tell(
    `Lost connection to the Zano node (wallet at height ${wallet}, network at ${network}). The wallet reconnects ${outlook}.`,
  );
}

async function paintDetails(
  backend: SyncRecord & Pick<SimplewalletState, "daemonAddress">,
): Promise<void> {
  const report = last;
  const record = backend.daemonLinkDown ? { ...backend, keepsNode: await keepsNode() } : backend;
  if (report === last) paintSyncDetails(record, nodeLabelOf(backend.daemonAddress));
}

async function showNeededRescan(backend: SimplewalletState): Promise<void> {
  const dueRescan = await findDueRescan();
  if (dueRescan && backend === last) void paintDetails({ ...backend, dueRescan });
}

/** Called when the wallet's contents have become known, or are no longer known. */
async function showReadWallet(): Promise<void> {
  if (isWalletUnread()) return redrawHistory();
  if (isUnlockInProgress() || !isUnlocked()) return;
  await Promise.allSettled([refreshBalance(), refreshHistory()]);
}

/** What was read during a scan was incomplete. */
async function repaintAfterScan(backend: SimplewalletState, hasJustEnded: boolean): Promise<void> {
  // When an unlock begins, this may still be the last wallet's program.
  if (isUnlockInProgress()) return;
  const { walletHeight, daemonHeight } = backend;
  // A wallet that was set back by its node reads on when it gets a better one.
  const isRepainted =
    !isNodeBehind(backend) && (await finishPendingFullScan({ walletHeight, daemonHeight }));
  if (isRepainted || !hasJustEnded || !getSessionPassword()) return;
  await Promise.allSettled([refreshBalance(), refreshHistory(0)]);
}

function showTransition(backend: SimplewalletState): void {
  const { status, isScanning, daemonLinkDown } = backend;
  state.daemonHeight = backend.daemonHeight || state.daemonHeight;
  // A wallet that hasn't read the whole chain yet goes on with that as soon as it is open.
  const isScan = status === "starting" && isScanning && state.daemonHeight && !daemonLinkDown;
  setConnectionStatus({ phase: isScan ? "scanning" : "connecting" });
  const isSaving = status === "stopping";
  void paintDetails({ ...backend, daemonHeight: state.daemonHeight, isSaving });
}

function showStopped(backend: SimplewalletState): void {
  setConnectionStatus({ phase: "offline" });
  void paintDetails({ ...backend, syncProblem: getStartProblem() });
  // After a stop by the user, the preflight's "Connecting" would disable the Start button.
  if (!getSessionPassword()) void startDaemonPreflight();
}
