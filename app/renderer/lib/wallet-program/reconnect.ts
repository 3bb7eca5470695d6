// Restarts the wallet program when an open wallet has lost it. Only the page can do that, since the
// main process doesn't keep the password.
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { createLogger } from "../logger.js";

export type ProgramReport = Pick<
  SimplewalletState,
  "status" | "daemonLinkDown" | "resumeStale" | "syncStalled" | "walletUnresponsive"
>;

export type RestartReason =
  /** The program has ended, and the page didn't ask for it. */
  | "stopped"
  /** The program lives but has lost its node. */
  | "linkdown"
  /** The program lives but no longer answers, or no longer advances. */
  | "stuck"
  /** The user asked for a restart. */
  | "manual";

export interface RestartAttempt {
  reason: RestartReason;
  /** Counts the attempts since the program was last known to be well, from 1. */
  number: number;
  /** The wallet program itself is the problem, which says nothing about the node. */
  keepsNode: boolean;
}

export interface ReconnectOptions {
  /** False while the wallet is locked, being unlocked, or stopped by the user. */
  mayRestart: () => boolean;
  currentSession: () => () => boolean;
  readState: () => Promise<ProgramReport>;
  /**
   * Sets another node if the configured one doesn't respond. Returns whether the program would now
   * start with a different node than before, and one that responds. `isLasting` is set from the third
   * attempt on. Never throws.
   */
  leaveDeadNode: (isLasting: boolean) => Promise<boolean>;
  /** False while the program does something that a stop would interrupt. */
  mayStop?: () => boolean;
  announce?: (attempt: RestartAttempt) => void;
  /** Must not be recorded as the page's own stop, which would keep the program down. */
  stop: () => Promise<unknown>;
  /** Opens the wallet and shows it. Returns false if the wallet is left without its program. */
  start: () => Promise<boolean>;
  /** Whether a restart by the user delays the next attempts. */
  countsManual?: boolean;
}

/** The delays before successive attempts; the last one repeats. */
const RECONNECT_BACKOFF_MS = [2000, 5000, 15_000, 30_000, 60_000];
const LINK_DOWN_RESTART_MS = 90_000;
const FAILOVER_AFTER_ATTEMPTS = 2;
/** A program that was started on a dead node looks healthy too, until it notices. */
const HEALTHY_RESET_MS = 5 * 60_000;

const log = createLogger("reconnect");

export const isStuck = ({ syncStalled, walletUnresponsive }: ProgramReport) =>
  Boolean(syncStalled || walletUnresponsive);

/** Whether the reason for the planned attempt still holds. */
const STILL_HOLDS: Record<RestartReason, (report: ProgramReport) => boolean> = {
  stopped: ({ status }) => status === "stopped",
  linkdown: hasLostNode,
  stuck: (report) => report.status === "running" && isStuck(report),
  manual: () => true,
};

export function createReconnect(options: ReconnectOptions) {
  const { mayRestart, mayStop = () => true, countsManual = true } = options;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isInFlight = false;
  let attempts = 0;
  let lastAttemptAt = 0;
  let linkDownSince = 0;
  /** The attempts since the program has lost its node. */
  let linkAttempts = 0;

  /** Called for every report of the program. */
  function noteReport(report: ProgramReport): void {
    const { status } = report;
    if (status === "stopped") return scheduleReconnect("stopped");
    if (hasLostNode(report)) return noteLinkDown(report);
    // If the program is stuck, a restart may already be planned for that.
    if (!isStuck(report)) cancelReconnectTimer();
    if (status !== "running") return;
    linkDownSince = 0;
    linkAttempts = 0;
    if (Date.now() - lastAttemptAt > HEALTHY_RESET_MS) attempts = 0;
  }

  /** Waits before a restart, since the program may find its node again by itself. */
  function noteLinkDown({ resumeStale }: ProgramReport): void {
    // After a sleep, the main process has already made sure that the connection is dead.
    linkDownSince ||= resumeStale ? -Infinity : Date.now();
    if (Date.now() - linkDownSince > LINK_DOWN_RESTART_MS) scheduleReconnect("linkdown");
  }

  function cancelReconnectTimer(): void {
    clearTimeout(timer);
    timer = undefined;
  }

  /** The first reason wins while an attempt is planned or running. */
  function scheduleReconnect(reason: RestartReason): void {
    if (timer || isInFlight || !mayRestart()) return;
    const delay = RECONNECT_BACKOFF_MS[attempts] ?? RECONNECT_BACKOFF_MS.at(-1);
    timer = setTimeout(() => {
      timer = undefined;
      void attemptReconnect(reason);
    }, delay);
  }

  /** Called when a session begins without its program, since there is no report then. */
  function startStopped(): Promise<void> {
    return attemptReconnect("stopped");
  }

  /** Restarts at once, because the user asked for it. */
  function retrySyncNow(): Promise<void> {
    cancelReconnectTimer();
    return attemptReconnect("manual");
  }

  async function attemptReconnect(reason: RestartReason): Promise<void> {
    if (isInFlight || !mayRestart()) return;
    isInFlight = true;
    const isCurrent = options.currentSession();
    let isDone: boolean;
    try {
      const report = await options.readState().catch((): ProgramReport => ({ status: "stopped" }));
      if (!STILL_HOLDS[reason](report) || (report.status !== "stopped" && !mayStop())) return;
      if (reason === "linkdown") {
        // A restart on the same node would only lose what the program has read but not saved yet.
        linkDownSince = Date.now();
        linkAttempts += 1;
        const isLasting = linkAttempts > FAILOVER_AFTER_ATTEMPTS;
        if (!(await options.leaveDeadNode(isLasting)) || !isCurrent() || !mayStop()) return;
      }
      if (reason !== "manual" || countsManual) {
        attempts += 1;
        lastAttemptAt = Date.now();
      }
      linkDownSince = 0;
      linkAttempts = 0;
      isDone = await restartProgram(reason, report, isCurrent);
    } catch (error) {
      log.warn("reconnect attempt failed:", (error as Error).message);
      isDone = false;
    } finally {
      isInFlight = false;
    }
    if (!isDone) scheduleReconnect("stopped");
  }

  /** Returns false if the wallet is left without its program. */
  async function restartProgram(
    reason: RestartReason,
    { status }: ProgramReport,
    isCurrent: () => boolean,
  ): Promise<boolean> {
    const keepsNode = reason === "stuck" || reason === "manual";
    if (reason === "stopped" && attempts > FAILOVER_AFTER_ATTEMPTS) {
      await options.leaveDeadNode(true);
    }
    log.info(`reconnect attempt ${attempts} (${reason})`);
    options.announce?.({ reason, number: attempts, keepsNode });

    if (!isCurrent() || !mayRestart()) return true;
    // The start waits until the program has ended.
    if (status !== "stopped") await options.stop().catch(() => {});
    if (!isCurrent() || !mayRestart()) return true;
    return options.start();
  }

  return { noteReport, scheduleReconnect, startStopped, retrySyncNow };
}

function hasLostNode({ status, daemonLinkDown }: ProgramReport): boolean {
  return (status === "running" || status === "starting") && daemonLinkDown === true;
}
