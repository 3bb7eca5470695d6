// Restarts the open wallet's program: for the page, for the user, and automatically after it was lost.
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { isSeedBackupShown } from "../../lib/seed/seed-backup.js";
import { paintSyncDetails } from "../../lib/sync/sync-details.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { createReconnect, isStuck } from "../../lib/wallet-program/reconnect.js";
import { refreshHistory } from "../history/refresh.js";
import { refuseDuringPayment } from "../session/close-question.js";
import { loadWallet } from "../session/warmup.js";
import {
  currentSession,
  getSessionPassword,
  isUnlocked,
  isWalletOpen,
  onSessionChange,
  state,
} from "../state.js";
import { isUnlockInProgress } from "../unlock-state.js";
import { onViewShown, setConnectionStatus } from "../views.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { renderSidebarAccountCard } from "../wallet/balances/sidebar-card.js";
import { failoverNodeIfUnreachable } from "./node-failover.js";
import { stopDaemonPreflight } from "./preflight.js";
import { isFileGone } from "./program-state.js";
import { startWalletRpc, stopWalletRpc, type WalletStart } from "./start-stop.js";

const STUCK_AUTO_RETRY_LIMIT = 1;

const tell = (line: string) => appendLog($("logArea"), line);

/** The program has ended because it couldn't save. Only the user knows when there is room again. */
let isDiskFull = false;
let stuckRetries = 0;
let isStuckLogged = false;

const reconnect = createReconnect({
  mayRestart() {
    const { intentionalBackendStop, rescanInProgress } = state;
    const isFree = !intentionalBackendStop && !rescanInProgress && !isUnlockInProgress();
    // A new wallet's program starts once the user has written down the seed.
    return isFree && !isDiskFull && Boolean(getSessionPassword()) && !isSeedBackupShown();
  },
  mayStop: () => !state.sendInProgress && !isFileGone(),
  currentSession,
  readState: () => zano.simplewalletState(),
  leaveDeadNode: failoverNodeIfUnreachable,
  announce({ keepsNode, number }) {
    const action = keepsNode ? "Restarting the wallet backend" : "Reconnecting to the Zano node";
    tell(`${action}… (attempt ${number})`);
  },
  stop: () => zano.simplewalletStop(),
  async start() {
    const answer = await startAndShowWallet({ isAutomatic: true });
    return Boolean(answer?.ok || answer?.stopped);
  },
});

/** Why the open wallet's program isn't running, or "". */
let startProblem = "";
export const getStartProblem = () => startProblem;

// A requested stop, a restart and the last problem only concern the session that they belong to.
onSessionChange(() => {
  startProblem = "";
  isDiskFull = false;
  if (isUnlocked()) state.intentionalBackendStop = false;
});

/** A wallet can be open without its program: new, restored, or left while the program crashed. */
export function initMissingProgramStart(): void {
  onViewShown((view) => {
    if (view === "wallet" && isWalletOpen()) void reconnect.startStopped();
  });
}

/** Called when the user doesn't want to wait for the next automatic attempt. */
export async function retrySyncNow(): Promise<void> {
  if (refuseDuringPayment()) return;
  isDiskFull = false;
  await reconnect.retrySyncNow();
}

/** Called with every report of the program, except during a rescan. */
export function keepProgramRunning(backend: SimplewalletState): void {
  isDiskFull = backend.status === "stopped" && backend.isDiskFull === true;
  reconnect.noteReport(backend);
  if (backend.status === "running" && !backend.daemonLinkDown) noteStandstill(backend);
}

/** Stops the wallet program, and starts it again with the current settings. */
export async function restartWallet(): Promise<void> {
  const isCurrent = currentSession();
  await stopWalletRpc().catch(() => {});
  if (isCurrent()) await resumeWallet();
}

/** Starts the program that the page has stopped. If that fails, the page keeps retrying by itself. */
export async function resumeWallet(): Promise<void> {
  try {
    await startAndShowWallet();
  } catch (error) {
    state.intentionalBackendStop = false;
    reconnect.scheduleReconnect("stopped");
    throw error;
  }
}

async function startAndShowWallet({ isAutomatic = false } = {}): Promise<WalletStart | undefined> {
  startProblem = "";
  // The preflight would keep saying that the wallet is starting, even after a refusal.
  stopDaemonPreflight();
  const isCurrent = currentSession();
  const answer = await startWalletRpc(undefined, { isAutomatic }).catch((error: Error) => {
    if (isCurrent()) showStartProblem(error.message);
    throw error;
  });
  if (!answer?.ok) return answer;
  // A wallet that was opened without its program shows nothing yet.
  if (!state.walletAddress) void loadWallet();
  else await Promise.allSettled([refreshBalance(), refreshHistory()]);
  renderSidebarAccountCard();
  return answer;
}

/** The backend doesn't report a start that was refused. */
function showStartProblem(message: string): void {
  startProblem = message.trim().split("\n", 1)[0]!;
  setConnectionStatus({ phase: "offline" });
  paintSyncDetails({ status: "stopped", syncProblem: startProblem });
}

/** Restarts a stuck program once by itself; after that, it's up to the user. */
function noteStandstill(backend: SimplewalletState): void {
  if (!isStuck(backend)) {
    stuckRetries = 0;
    isStuckLogged = false;
    return;
  }
  if (!isStuckLogged) tell(describeStandstill(backend));
  isStuckLogged = true;
  if (!backend.recoveryAdvised || stuckRetries >= STUCK_AUTO_RETRY_LIMIT) return;
  stuckRetries += 1;
  tell("Restarting the wallet backend on the same node to clear the stall…");
  reconnect.scheduleReconnect("stuck");
}

function describeStandstill(backend: SimplewalletState): string {
  const { walletUnresponsive, walletHeight, daemonHeight, stdoutTail = "" } = backend;
  const event = walletUnresponsive
    ? "The wallet backend stopped answering"
    : "Wallet sync stopped advancing";
  const network = daemonHeight ? ` (network at ${daemonHeight.toLocaleString("en-US")})` : "";
  const lastLine = stdoutTail.trimEnd().split("\n").at(-1)!.trim();
  const output = lastLine && ` Last backend output: ${lastLine}`;
  return `${event} at height ${(walletHeight ?? 0).toLocaleString("en-US")}${network}.${output}`;
}
