// Keeps the state record true about the open wallet: every few seconds it hears what there is to learn, and
// writes down what that means.
import type { MoneroState } from "../../../contract/records/monero.js";
import { isAlive } from "../../wallet-program/child-process.js";
import { createScanEta, NO_ESTIMATE } from "../../wallet-program/scan-eta.js";
import { createSyncHealth } from "../../wallet-program/sync-health.js";
import {
  createPctHold,
  createSyncedDebounce,
  deriveSyncPhase,
  SCAN_TIMEOUT_STREAK,
  SYNC_BEHIND_THRESHOLD,
  type SyncPhase,
} from "../../wallet-program/sync-phase.js";
import type { Program } from "../running-program.js";
import { getMoneroState, setMoneroState } from "../state.js";
import { getPendingFullScan } from "./full-scan.js";
import { createSaves } from "./saves.js";
import { createWitnesses, type Evidence } from "./witnesses.js";

/** The node is asked on every third beat, and so is a wallet that is up to date. */
const REST_BEATS = 3;
/** Blocks come in batches of a thousand, which a slow node needs a while for. */
const ETA_OPTIONS = { windowMs: 180_000, minSpanMs: 12_000, noProgressMs: 90_000 };
/**
 * After a save in its first scan the program fetches again what it had not read yet, and from an even thousand
 * on, so that the node doesn't learn how far exactly it was.
 */
const MAX_FETCHED_AGAIN = 5_000;

type Patch = Partial<MoneroState>;

/** The evidence beside what was known before. */
interface Picture extends Evidence {
  /** Null when nobody has told it yet. */
  node: number | null;
  /** How far the wallet has come, by its own word or by what it fetches; null when neither tells. */
  reached: number | null;
  isFullScan: boolean;
  phase: SyncPhase;
}

export type WalletWatch = ReturnType<typeof createWalletWatch>;

/** `furthestBefore` is how far the same scan had come when the wallet was closed in the middle of it. */
export function createWalletWatch(program: Program, furthestBefore = 0) {
  let isOver = false;
  let isSaving = false;
  let judging: Promise<Evidence | null> | null = null;
  let isAtRest = false;
  let beats = 0;
  /** In this scan. */
  let furthest = furthestBefore;
  const isGivenUp = () => isOver;
  const witnesses = createWitnesses(program);
  const saveWhenDue = createSaves(program, isGivenUp);
  const eta = createScanEta(ETA_OPTIONS);
  const pctHold = createPctHold();
  const debounce = createSyncedDebounce();
  const health = createSyncHealth();

  function judgeScan(picture: Picture): Patch {
    const { phase, probe, walletHeight, daemonHeight, reached, node, isFullScan } = picture;
    // The node has just told where the chain ends, so there is no doubt.
    if (walletHeight && daemonHeight && walletHeight >= daemonHeight) debounce.reset();
    const { scanning, provisional } = debounce.apply(phase.phase === "scanning");
    furthest = scanning ? (reached ?? furthest) : 0;
    const estimate = scanning ? eta.sample(reached, node) : NO_ESTIMATE;
    // Close to the node: what is left is to see that it stays so.
    const hasArrived = provisional && walletHeight && node;
    return {
      isScanning: scanning,
      scanPct: hasArrived ? 99 : pctHold.apply(scanning, phase.pct, probe === "answered"),
      scanConfident: phase.confident && !provisional,
      scanIsFullScan: scanning && isFullScan,
      scanEtaMs: hasArrived ? 0 : estimate.etaMs,
      scanBlocksRemaining: hasArrived ? 0 : estimate.blocksRemaining,
    };
  }

  function judgeHealth({ probe, timeoutStreak, reached, node, active }: Picture): Patch {
    const verdict = health.sample({
      rpcAnswered: probe === "answered",
      walletHeight: reached,
      behind: isBehind(reached, node),
      activity: active,
      // A program that reads blocks can't answer. Only one that does nothing either is stuck, also in a
      // scan of the whole chain: a restart saves what that has read.
      observable: timeoutStreak === 0,
    });
    return {
      walletUnresponsive: verdict.unresponsive,
      syncStalled: verdict.stalled,
      recoveryAdvised: verdict.recoveryAdvised,
      lastAnswerAt: verdict.lastAnswerAt,
      lastHeightProgressAt: verdict.lastHeightProgressAt,
    };
  }

  /** For every beat of a clock. */
  async function tick(): Promise<void> {
    const beat = beats++;
    const isRestDue = beat % REST_BEATS === 0;
    if (judging || isSaving || (isAtRest && !isRestDue)) return;
    const evidence = await judge(beat, isRestDue);
    if (!evidence) return;
    isSaving = true;
    await saveWhenDue(evidence);
    isSaving = false;
  }

  /** For whoever knows that the wallet has just been read. Settles when the record says so too. */
  async function noteRead(): Promise<void> {
    await judging;
    await judge(0, false);
  }

  /** Answers null where there is nothing to learn any more. */
  function judge(beat: number, isNodeDue: boolean): Promise<Evidence | null> {
    const own = hearAndWrite(beat, isNodeDue).finally(() => {
      if (judging === own) judging = null;
    });
    judging = own;
    return own;
  }

  async function hearAndWrite(beat: number, isNodeDue: boolean): Promise<Evidence | null> {
    if (isOver || !isAlive(program.child)) return null;
    try {
      const evidence = await witnesses.hear(beat, { isNodeDue, isGivenUp });
      if (!evidence) return null;
      const picture = look(evidence, furthest);
      const scan = judgeScan(picture);
      setMoneroState({ ...report(picture), ...scan, ...judgeHealth(picture) });
      isAtRest = Boolean(evidence.walletHeight && evidence.daemonHeight && !scan.isScanning);
      return evidence;
    } catch (error) {
      console.warn("[monero] sync monitor tick failed:", (error as Error).message);
      return null;
    }
  }

  return {
    tick,
    noteRead,
    /** 0 while nothing is scanned. */
    getFurthest: () => furthest,
    /** Time asleep proves nothing. */
    noteWake(): void {
      health.noteResume();
      witnesses.forgetFailures();
    },
    /** Whatever a tick under way still learns is no longer written. */
    end(): void {
      isOver = true;
    },
  };
}

function isBehind(height: number | null, node: number | null): boolean {
  return height !== null && node !== null && height < node - SYNC_BEHIND_THRESHOLD;
}

function look(evidence: Evidence, furthest: number): Picture {
  const { walletHeight, fetchedHeight, timeoutStreak } = evidence;
  const record = getMoneroState();
  const node = evidence.daemonHeight ?? record.daemonHeight ?? null;
  // A save or a new block holds up a wallet too, but not one that was behind before.
  const wasCaughtUp = record.walletHeight && !record.isScanning;
  const isReading = timeoutStreak >= (wasCaughtUp ? SCAN_TIMEOUT_STREAK : 1);
  const height = walletHeight ?? (isReading ? fetchedHeight : null);
  const isReadAgain =
    height !== null &&
    height < furthest &&
    height > furthest - MAX_FETCHED_AGAIN &&
    isBehind(furthest, node);
  const reached = isReadAgain ? furthest : height;
  const pending = getPendingFullScan();
  const phase = deriveSyncPhase({
    // What was fetched last may still have to be read.
    walletHeight: walletHeight || isBehind(reached, node) ? reached : null,
    daemonHeight: node,
    loggedHeight: fetchedHeight,
    rpcTimeoutStreak: timeoutStreak,
    pendingFullScan: pending !== null,
    scanStartHeight: pending?.startHeight,
  });
  return { ...evidence, node, reached, isFullScan: pending !== null, phase };
}

/** What was learned as it stands. */
function report({ walletHeight, daemonHeight, node, nodeUnreachable }: Picture): Patch {
  return {
    nodeUnreachable,
    ...(walletHeight && { walletHeight }),
    ...(daemonHeight && { daemonHeight }),
    ...(walletHeight && node && { isSyncing: isBehind(walletHeight, node) }),
  };
}
