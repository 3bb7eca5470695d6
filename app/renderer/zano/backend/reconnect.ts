// Starts the wallet backend again when an open wallet has lost it. Only the page can: the main process
// doesn't keep the password.
import type { SimplewalletState } from "../../../bridge/records/zano.js";
import { createLogger } from "../../lib/logger.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { refreshHistory } from "../history/refresh.js";
import { getSessionPassword, state, currentSession } from "../state.js";
import { isUnlockInProgress } from "../unlock-state.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { failoverNodeIfUnreachable } from "./node-failover.js";
import { startWalletRpc } from "./start-stop.js";

type Reason =
  /** The program has ended, and the page didn't ask for it. */
  | "stopped"
  /** The program lives but has lost its node. */
  | "linkdown"
  /** The program lives but no longer answers, or no longer advances. */
  | "stuck"
  /** The user asked for a restart. */
  | "manual";

/** Before the next attempt; the last one repeats for ever. */
const RECONNECT_BACKOFF_MS = [2000, 5000, 15_000, 30_000, 60_000];
const LINK_DOWN_RESTART_MS = 90_000;
const FAILOVER_AFTER_ATTEMPTS = 2;
/** A backend that was started on a dead node looks healthy too, until it notices. */
const HEALTHY_RESET_MS = 5 * 60_000;
const STUCK_AUTO_RETRY_LIMIT = 1;

const log = createLogger("reconnect");
const tell = (line: string) => appendLog($("logArea"), line);

let timer: ReturnType<typeof setTimeout> | undefined;
let isInFlight = false;
let attempts = 0;
let lastAttemptAt = 0;
let linkDownSince = 0;
let stuckRetries = 0;
let isStuckLogged = false;

const isStuck = (backend: SimplewalletState) =>
  Boolean(backend.syncStalled || backend.walletUnresponsive);

/** Whether what the attempt was planned for is still so. */
const STILL_HOLDS: Record<Reason, (backend: SimplewalletState) => boolean> = {
  stopped: ({ status }) => status === "stopped",
  linkdown: ({ status, daemonLinkDown }) => status === "running" && daemonLinkDown === true,
  stuck: (backend) => backend.status === "running" && isStuck(backend),
  manual: () => true,
};

export function cancelReconnectTimer(): void {
  clearTimeout(timer);
  timer = undefined;
}

/** The first reason wins while an attempt is planned or under way. */
export function scheduleReconnect(reason: Reason): void {
  if (timer || isInFlight || !getSessionPassword() || isUnlockInProgress()) return;
  const delay = RECONNECT_BACKOFF_MS[attempts] ?? RECONNECT_BACKOFF_MS.at(-1);
  timer = setTimeout(() => {
    timer = undefined;
    void attemptReconnect(reason);
  }, delay);
}

/** For the user, who doesn't want to wait. */
export function retrySyncNow(): Promise<void> {
  cancelReconnectTimer();
  return attemptReconnect("manual");
}

/** The backend runs but has no node. It may find it again by itself. */
export function noteLinkDown({ resumeStale }: SimplewalletState): void {
  linkDownSince ||= Date.now();
  // After a sleep the main process has made sure that the link is dead.
  if (resumeStale || Date.now() - linkDownSince > LINK_DOWN_RESTART_MS) {
    scheduleReconnect("linkdown");
  }
}

/** The backend runs and has its node. */
export function noteLinkUp(backend: SimplewalletState): void {
  cancelReconnectTimer();
  linkDownSince = 0;
  if (Date.now() - lastAttemptAt > HEALTHY_RESET_MS) attempts = 0;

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
  scheduleReconnect("stuck");
}

async function attemptReconnect(reason: Reason): Promise<void> {
  if (isInFlight || !mayRestart()) return;
  isInFlight = true;
  let isDone: boolean;
  try {
    const backend = await zano
      .simplewalletState()
      .catch((): SimplewalletState => ({ status: "stopped" }));
    if (!STILL_HOLDS[reason](backend)) return;
    attempts += 1;
    lastAttemptAt = Date.now();
    linkDownSince = 0;
    isDone = await restartBackend(reason, backend);
  } catch (error) {
    log.warn("reconnect attempt failed:", (error as Error).message);
    isDone = false;
  } finally {
    isInFlight = false;
  }
  if (!isDone) scheduleReconnect("stopped");
}

/** An unlock has the backend to itself, and so has a rescan. */
function mayRestart(): boolean {
  const { intentionalBackendStop, rescanInProgress } = state;
  const isFree = !intentionalBackendStop && !rescanInProgress && !isUnlockInProgress();
  return isFree && Boolean(getSessionPassword());
}

/** Answers false when the backend was left stopped. */
async function restartBackend(reason: Reason, { status }: SimplewalletState): Promise<boolean> {
  const isCurrent = currentSession();
  // What is wrong with the wallet program itself says nothing about the node.
  const isSameNode = reason === "stuck" || reason === "manual";
  if (!isSameNode && attempts > FAILOVER_AFTER_ATTEMPTS) await failoverNodeIfUnreachable();
  log.info(`reconnect attempt ${attempts} (${reason})`);
  const action = isSameNode ? "Restarting the wallet backend" : "Reconnecting to the Zano node";
  tell(`${action}… (attempt ${attempts})`);

  if (!isCurrent() || !mayRestart()) return true;
  // Not the page's own stop, which would keep the backend down. The start waits for the program's end.
  if (status !== "stopped") await zano.simplewalletStop().catch(() => {});
  if (!isCurrent() || !mayRestart()) return true;
  const answer = await startWalletRpc();
  if (!answer?.ok) return answer?.stopped ?? false;
  await Promise.allSettled([refreshBalance(), refreshHistory(0)]);
  return true;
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
