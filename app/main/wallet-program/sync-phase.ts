// What a wallet program is doing, judged from one poll, and the small filters around that verdict.
// Both managed wallet programs use it, each with instances of its own.
import type { ProcessStatus } from "../../contract/records/wallet-program.js";

/** A wallet this close to the node counts as caught up. */
export const SYNC_BEHIND_THRESHOLD = 5;
/** This many timeouts in a row look like a scan when there are no heights to compare. */
export const SCAN_TIMEOUT_STREAK = 2;

export interface SyncEvidence {
  /** 0 is an answer (an empty local chain); null means no answer. */
  walletHeight?: number | null;
  daemonHeight?: number | null;
  /** The height in the log of a wallet that doesn't answer. Used only for the percentage. */
  loggedHeight?: number | null;
  rpcTimeoutStreak?: number;
  /** A restore or manual rescan is pending for this wallet. */
  pendingFullScan?: boolean;
  /** Where the pending scan began, when that was recorded. */
  scanStartHeight?: number | null;
  status?: ProcessStatus;
}

export interface SyncPhase {
  phase: "offline" | "scanning" | "connected";
  /** 0 to 99; null when none can be stated. */
  pct: number | null;
  /** An uncertain verdict may be shown, but must never disable controls. */
  confident: boolean;
}

export type ProbeOutcome = "answered" | "unanswered" | "skipped";

export function deriveSyncPhase(evidence: SyncEvidence = {}): SyncPhase {
  const { rpcTimeoutStreak = 0, pendingFullScan = false, status = "running" } = evidence;
  const connected: SyncPhase = { phase: "connected", pct: null, confident: true };
  if (status !== "running" && status !== "starting") return { ...connected, phase: "offline" };

  const answered = Number.isFinite(evidence.walletHeight);
  const wallet = positive(evidence.walletHeight);
  const node = positive(evidence.daemonHeight);
  const reached = answered ? wallet : positive(evidence.loggedHeight);
  const pct = scanPercentage(reached, node, positive(evidence.scanStartHeight));
  const scanning: SyncPhase = { phase: "scanning", pct, confident: true };
  const caughtUp = node > 0 && wallet >= node - SYNC_BEHIND_THRESHOLD;

  // A pending full scan is believed until the heights prove that it finished.
  if (pendingFullScan) return caughtUp ? connected : scanning;
  if (node && answered) return wallet && caughtUp ? connected : scanning;
  if (rpcTimeoutStreak >= SCAN_TIMEOUT_STREAK) return { ...scanning, confident: false };
  return connected;
}

/**
 * Believes the start of a scan at once and its end only after several ticks: the node's height is
 * some seconds old, so a wallet near the tip may look caught up too early.
 */
export function createSyncedDebounce({ confirmations = 3 } = {}) {
  let scanning = false;
  let clear = 0;
  return {
    reset(): void {
      scanning = false;
      clear = 0;
    },
    apply(verdict: boolean): { scanning: boolean; provisional: boolean } {
      clear = verdict || !scanning ? 0 : clear + 1;
      scanning = verdict || (scanning && clear < confirmations);
      return { scanning, provisional: scanning && !verdict };
    },
  };
}

/** Keeps the last percentage on screen while the wallet is too busy to answer. */
export function createPctHold() {
  let held: number | null = null;
  return {
    reset(): void {
      held = null;
    },
    apply(scanning: boolean, pct: number | null, answered = true): number | null {
      if (!scanning && answered) {
        held = null;
        return pct;
      }
      if (Number.isFinite(pct)) held = pct;
      return held;
    },
  };
}

function positive(height: number | null | undefined): number {
  return Number.isFinite(height) ? Math.max(0, height!) : 0;
}

/** Measured over the blocks that the scan has to read, not over the whole chain. */
function scanPercentage(wallet: number, node: number, scanStart: number): number | null {
  const base = scanStart < node ? scanStart : 0;
  if (!wallet || !node) return null;
  const pct = Math.floor(((wallet - base) / (node - base)) * 100);
  return Math.min(99, Math.max(0, pct));
}
