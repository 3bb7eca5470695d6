// Starts the open wallet's program again: for the page, for the user, and by itself when it was lost.
import type { SimplewalletState } from "../../../bridge/records/zano.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { createReconnect, isStuck } from "../../lib/wallet-program/reconnect.js";
import { refreshHistory } from "../history/refresh.js";
import { currentSession, getSessionPassword, state } from "../state.js";
import { isUnlockInProgress } from "../unlock-state.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { renderSidebarAccountCard } from "../wallet/balances/sidebar-card.js";
import { failoverNodeIfUnreachable } from "./node-failover.js";
import { startWalletRpc, stopWalletRpc, type WalletStart } from "./start-stop.js";

const STUCK_AUTO_RETRY_LIMIT = 1;

const tell = (line: string) => appendLog($("logArea"), line);

let stuckRetries = 0;
let isStuckLogged = false;

const reconnect = createReconnect({
  mayRestart() {
    const { intentionalBackendStop, rescanInProgress } = state;
    const isFree = !intentionalBackendStop && !rescanInProgress && !isUnlockInProgress();
    return isFree && Boolean(getSessionPassword());
  },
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

/** For the user, who doesn't want to wait. */
export const { retrySyncNow } = reconnect;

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
  const answer = await startWalletRpc();
  if (!answer?.ok) return answer;
  await Promise.allSettled([refreshBalance(), refreshHistory(0)]);
  renderSidebarAccountCard();
  return answer;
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
  const network = daemonHeight ? ` (network at ${daemonHeight.toLocaleString()})` : "";
  const lastLine = stdoutTail.trimEnd().split("\n").at(-1)!.trim();
  const output = lastLine && ` Last backend output: ${lastLine}`;
  return `${event} at height ${(walletHeight ?? 0).toLocaleString()}${network}.${output}`;
}
