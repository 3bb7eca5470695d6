// Starts the open wallet's program again: for the page, for the user, and by itself when it was lost.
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
import { startWalletRpc, stopWalletRpc, type WalletStart } from "./start-stop.js";

const STUCK_AUTO_RETRY_LIMIT = 1;

const tell = (line: string) => appendLog($("logArea"), line);

let stuckRetries = 0;
let isStuckLogged = false;

const reconnect = createReconnect({
  mayRestart() {
    const { intentionalBackendStop, rescanInProgress } = state;
    const isFree = !intentionalBackendStop && !rescanInProgress && !isUnlockInProgress();
    // The program of a new wallet starts when its seed has been written down.
    return isFree && Boolean(getSessionPassword()) && !isSeedBackupShown();
  },
  mayStop: () => !state.sendInProgress,
  currentSession,
  readState: () => zano.simplewalletState(),
  leaveDeadNode: failoverNodeIfUnreachable,
  announce({ keepsNode, number }) {
    const action = keepsNode ? "Restarting the wallet backend" : "Reconnecting to the Zano node";
    tell(`${action}… (attempt ${number})`);
  },
  stop: () => zano.simplewalletStop(),
  async start() {
    const answer = await startAndShowWallet();
    return Boolean(answer?.ok || answer?.stopped);
  },
});

/** Why the open wallet is without its program, or "". */
let startProblem = "";
export const getStartProblem = () => startProblem;

// A stop was meant for the session in which it was asked for, and so was what the last start said.
onSessionChange(() => {
  startProblem = "";
  if (isUnlocked()) state.intentionalBackendStop = false;
});

/** A wallet can be open without its program: new, restored, or left while the program crashed. */
export function initMissingProgramStart(): void {
  onViewShown((view) => {
    if (view === "wallet" && isWalletOpen()) void reconnect.startStopped();
  });
}

/** For the user, who doesn't want to wait. */
export async function retrySyncNow(): Promise<void> {
  if (!refuseDuringPayment()) await reconnect.retrySyncNow();
}

/** For every report of the program, but not during a rescan. */
export function keepProgramRunning(backend: SimplewalletState): void {
  reconnect.noteReport(backend);
  if (backend.status === "running" && !backend.daemonLinkDown) noteStandstill(backend);
}

/** Stops the wallet program, and starts it with what is set by now. */
export async function restartWallet(): Promise<void> {
  const isCurrent = currentSession();
  await stopWalletRpc().catch(() => {});
  if (isCurrent()) await resumeWallet();
}

/** Starts the program that the page has stopped. After a failure the page goes on trying by itself. */
export async function resumeWallet(): Promise<void> {
  try {
    await startAndShowWallet();
  } catch (error) {
    state.intentionalBackendStop = false;
    reconnect.scheduleReconnect("stopped");
    throw error;
  }
}

async function startAndShowWallet(): Promise<WalletStart | undefined> {
  startProblem = "";
  // It would go on to say that the wallet starts, also after a refusal.
  stopDaemonPreflight();
  const isCurrent = currentSession();
  const answer = await startWalletRpc().catch((error: Error) => {
    if (isCurrent()) showStartProblem(error.message);
    throw error;
  });
  if (!answer?.ok) return answer;
  // A wallet that has waited for its program shows nothing yet.
  if (!state.walletAddress) void loadWallet();
  else await Promise.allSettled([refreshBalance(), refreshHistory(0)]);
  renderSidebarAccountCard();
  return answer;
}

/** A start that was refused changes nothing that the backend would report. */
function showStartProblem(message: string): void {
  startProblem = message.trim().split("\n", 1)[0]!;
  setConnectionStatus({ phase: "offline" });
  paintSyncDetails({ status: "stopped", syncProblem: startProblem });
}

/** Restarts once by itself a program that doesn't get on; then it is for the user to decide. */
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
