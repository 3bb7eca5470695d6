// Keeps the state correct about the open wallet: every few seconds, it gathers what can be learned and records
// what that means.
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
import { hasUnknownHardFork } from "../program/hard-fork.js";
import type { Program } from "../running-program.js";
import { getMoneroState, setMoneroState } from "../state.js";
import { createEvidenceReader, type Evidence } from "./evidence.js";
import { getPendingFullScan } from "./full-scan.js";
import { createSaves } from "./saves.js";

/** The node is only asked on every third beat, and so is a wallet that is up to date. */
const REST_BEATS = 3;
/** Blocks arrive in batches of a thousand, for which a slow node needs a while. */
const ETA_OPTIONS = { windowMs: 180_000, minSpanMs: 12_000, noProgressMs: 90_000 };
/**
 * After a save during its first scan, the program fetches again what it hadn't read yet. It starts from an even
 * thousand, so that the node doesn't learn exactly how far it was.
 */
const MAX_FETCHED_AGAIN = 5_000;

/** The phase of a wallet that reads nothing, because its node has other blocks. */
const AT_REST: SyncPhase = { phase: "connected", pct: null, confident: true };

type Patch = Partial<MoneroState>;

/** The evidence, together with what was known before. */
interface Picture extends Evidence {
  /** The node's height; null while it isn't known. */
  node: number | null;
  /** How far the wallet has come, as it says itself or by what it fetches; null if neither is known. */
  reached: number | null;
  isFullScan: boolean;
  phase: SyncPhase;
}

export type WalletWatch = ReturnType<typeof createWalletWatch>;

/** `furthestBefore` is how far the same scan had come when its wallet was closed. */
export function createWalletWatch(program: Program, furthestBefore = 0) {
  let isOver = false;
  let isSaving = false;
  let judging: Promise<Evidence | null> | null = null;
  let isAtRest = false;
  let beats = 0;
  /** How far this scan has come. */
  let furthest = furthestBefore;
  const isGivenUp = () => isOver;
  const reader = createEvidenceReader(program, noteFailedRead);
  const saveWhenDue = createSaves(program, isGivenUp);
  const eta = createScanEta(ETA_OPTIONS);
  const pctHold = createPctHold();
  const debounce = createSyncedDebounce();
  const health = createSyncHealth();

  function judgeScan(picture: Picture): Patch {
    const { phase, probe, walletHeight, daemonHeight, reached, node, isFullScan } = picture;
    // The node has just reported where the chain ends, or the wallet reads nothing from it, so there is no doubt.
    const hasEnded = walletHeight && daemonHeight && walletHeight >= daemonHeight;
    if (hasEnded || getMoneroState().chainProblem) debounce.reset();
    const { scanning, provisional } = debounce.apply(phase.phase === "scanning");
    furthest = scanning ? (reached ?? furthest) : 0;
    const estimate = scanning ? eta.sample(reached, node) : NO_ESTIMATE;
    // The wallet has caught up with the node, and only has to stay there for a moment.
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
      // A restart can't help a wallet whose node has other blocks.
      behind: isBehind(reached, node) && !getMoneroState().chainProblem,
      activity: active,
      // A program that is reading blocks can't answer. It is only stuck if it does nothing else either. That
      // also holds for a scan of the whole chain, because a restart saves what was read.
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

  /** Call this on every beat of a timer. */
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

  /** Call this when the wallet is known to have just been read. Resolves once the state says so, too. */
  async function noteRead(): Promise<void> {
    await judging;
    await judge(0, false);
  }

  /**
   * Call this when the program has failed to read the node's blocks. A node may claim any hard fork, so its claim only
   * counts then.
   */
  async function noteFailedRead(): Promise<void> {
    const missesUpgrade = await hasUnknownHardFork(program.link.address);
    if (!isOver && missesUpgrade !== null) setMoneroState({ missesUpgrade });
  }

  /** Returns null if there is nothing left to learn. */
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
      const evidence = await reader.gather(beat, { isNodeDue, isGivenUp });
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
    noteFailedRead,
    /** 0 while there is no scan. */
    getFurthest: () => furthest,
    /** The time asleep proves nothing. */
    noteWake(): void {
      health.noteResume();
      reader.forgetFailures();
    },
    /** Whatever a running tick still learns isn't recorded any more. */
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
  // A save or a new block also keeps a wallet from answering for a moment. Only one that was behind before is
  // taken to be reading at its first timeout.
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
    // The blocks that were fetched last may not have been read yet.
    walletHeight: walletHeight || isBehind(reached, node) ? reached : null,
    daemonHeight: node,
    loggedHeight: fetchedHeight,
    rpcTimeoutStreak: timeoutStreak,
    pendingFullScan: pending !== null,
    scanStartHeight: pending?.startHeight,
  });
  const isFullScan = pending !== null;
  return { ...evidence, node, reached, isFullScan, phase: record.chainProblem ? AT_REST : phase };
}

/** What was learned, without any judgement. */
function report(picture: Picture): Patch {
  const { walletHeight, daemonHeight, isNodeSyncing, node, nodeUnreachable } = picture;
  const hasRead = walletHeight && walletHeight > (getMoneroState().walletHeight ?? Infinity);
  return {
    nodeUnreachable,
    ...(hasRead && { missesUpgrade: false, chainProblem: null }),
    ...(walletHeight && { walletHeight }),
    ...(daemonHeight && { daemonHeight, isNodeSyncing }),
    ...(walletHeight && node && { isSyncing: isBehind(walletHeight, node) }),
  };
}
