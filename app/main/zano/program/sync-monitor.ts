// Keeps the state up to date while a wallet program runs: every few seconds it gathers the evidence and
// records what it means.
import type { ProcessStatus } from "../../../contract/records/wallet-program.js";
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { isSpared } from "../../silent-drives.js";
import { isAlive } from "../../wallet-program/child-process.js";
import { createScanEta, NO_ESTIMATE } from "../../wallet-program/scan-eta.js";
import { createSyncHealth } from "../../wallet-program/sync-health.js";
import {
  createPctHold,
  deriveSyncPhase,
  SYNC_BEHIND_THRESHOLD,
  type SyncPhase,
} from "../../wallet-program/sync-phase.js";
import { recentNodeProbe } from "../install/compatibility.js";
import { createDeafRpcDetector } from "./deaf-rpc.js";
import { createEvidenceReader, type Evidence } from "./evidence.js";
import { isDiskFull } from "./full-disk.js";
import { markDueRescan, pendingFullScanActive } from "./full-scan.js";
import type { Program } from "./program.js";
import { jsonRpcCall, STORE_TIMEOUT_MS } from "./rpc.js";
import { getSimplewalletState, setSimplewalletState } from "./state.js";
import { newProgress } from "./sync-progress.js";
import { createUpgradeWatch } from "./upgrade-watch.js";

const SYNC_POLL_MS = 3_000;
/** Ticks further apart than this mean that the machine slept. */
const TICK_NAP_GAP_MS = 45_000;
/** A height frozen for this long, with the node this many blocks ahead, means that the link is down. */
const LINK_DOWN_MS = 120_000;
const LINK_DOWN_GAP = 3;
/** This many failed connections in a row, with the scan over, mean that no call will get through. */
const RPC_CONN_FAIL_LIMIT = 6;

/** A wallet that falls back further was on a node with a much shorter chain, and lost the payments in those blocks. */
const LOST_BLOCKS = 100;

type Patch = Partial<SimplewalletState>;

const LINK_UP: Patch = { daemonLinkDown: false, resumeStale: false };
const LINK_DOWN: Patch = { daemonLinkDown: true };

/** The latest evidence, with what was known before. */
interface Picture extends Evidence {
  record: SimplewalletState;
  /** Null means no answer; 0 is one. */
  wallet: number | null;
  node: number | null;
  /** Both heights are known, and the wallet is behind. */
  behind: boolean;
  pendingFullScan: boolean;
  phase: SyncPhase;
  missesUpgrade: boolean;
  /** A node has made the program forget the wallet's contents. */
  hasForgotten: boolean;
}

/** The height that each wallet file has reached, including with earlier programs. */
const readHeights = new Map<string, number>();

let monitor: ReturnType<typeof createSyncMonitor> | null = null;

export const getSyncMonitor = () => monitor;

export function createSyncMonitor(program: Program) {
  const reader = createEvidenceReader(program);
  const eta = createScanEta();
  const pctHold = createPctHold();
  const health = createSyncHealth();
  const deafness = createDeafRpcDetector();
  const upgrade = createUpgradeWatch(async () => {
    const probe = await recentNodeProbe(program.launch.daemonAddress);
    return probe.reachable ? probe.hasUnknownFork : null;
  });

  let timer: NodeJS.Timeout | undefined;
  let stopped = false;
  let busy = false;
  let isSaving = false;
  let lastTickAt = 0;
  /** The last distinct wallet height and when it was first seen. */
  let link = { height: null as number | null, at: 0 };

  /** Time asleep proves nothing, so every detector starts over. */
  function noteWake(): void {
    link = { ...link, at: Date.now() };
    health.noteResume();
    upgrade.noteWake();
    reader.forgetTimeouts();
    deafness.reset();
    eta.reset();
    pctHold.reset();
  }

  /** The system doesn't announce every wake. */
  function noticeNap(): void {
    const now = Date.now();
    const slept = lastTickAt > 0 && now - lastTickAt > TICK_NAP_GAP_MS;
    lastTickAt = now;
    if (!slept) return;
    noteWake();
    reader.forgetFailures();
  }

  function judgeScan({ phase, answer, wallet, node, behind, ...picture }: Picture): Patch {
    const isReading = phase.phase === "scanning";
    // The chain may have grown since the node was last asked, so only its newest height proves that a scan is over.
    const isProven = answer !== null && picture.daemonHeight !== null;
    const provisional = !isReading && !isProven && picture.record.isScanning === true;
    const scanning = isReading || provisional;
    const height = wallet ?? picture.logProgress.syncHeight;
    const reading = scanning ? eta.sample(height, node) : NO_ESTIMATE;
    // The wallet has reached the node's last known height, and only the newest one is missing.
    const hasArrived = provisional && wallet && node;
    const estimate = hasArrived ? { ...reading, etaMs: 0, blocksRemaining: 0 } : reading;
    return {
      isScanning: scanning,
      scanPct: pctHold.apply(scanning, phase.pct, answer !== null),
      scanConfident: phase.confident && !provisional,
      scanIsFullScan: scanning && picture.pendingFullScan,
      scanEtaMs: estimate.etaMs,
      scanBlocksRemaining: estimate.blocksRemaining,
      scanBlocksPerSec: behind ? estimate.blocksPerSec : null,
    };
  }

  function isTransportBroken({ probe, refreshPasses, logProgress, node, failureStreak }: Picture) {
    const wasDeaf = deafness.isDeaf();
    const isDeaf = deafness.note(probe, refreshPasses);
    if (isDeaf && !wasDeaf) {
      console.warn("[sw] wallet RPC stopped accepting connections — it needs a restart");
    }
    const { syncHeight } = logProgress;
    const scanIsOver = syncHeight > 0 && !!node && syncHeight >= node - SYNC_BEHIND_THRESHOLD;
    return isDeaf || (scanIsOver && failureStreak >= RPC_CONN_FAIL_LIMIT);
  }

  function judgeHealth(picture: Picture): Patch {
    const verdict = health.sample({
      rpcAnswered: picture.answer !== null,
      walletHeight: picture.wallet,
      behind: picture.behind,
      activity: picture.active,
      transportBroken: isTransportBroken(picture),
      pendingFullScan: picture.pendingFullScan,
    });
    return {
      walletUnresponsive: verdict.unresponsive,
      syncStalled: verdict.stalled,
      recoveryAdvised: verdict.recoveryAdvised,
      lastAnswerAt: verdict.lastAnswerAt,
      lastHeightProgressAt: verdict.lastHeightProgressAt,
    };
  }

  /** Whether the wallet is still connected to its node. */
  function judgeLink({ wallet, node, nodeReachable, daemonHeight, missesUpgrade }: Picture): Patch {
    // Without a wallet height, only failed calls to the node can have set the flag, and this one succeeded.
    if (wallet === null && daemonHeight) return LINK_UP;
    const isNew = link.height !== wallet;
    if (wallet && isNew) link = { height: wallet, at: Date.now() };
    if (!nodeReachable) return LINK_DOWN;
    if (!wallet || !node) return {};
    if (isNew || missesUpgrade || node < wallet + LINK_DOWN_GAP) return LINK_UP;
    return Date.now() - link.at > LINK_DOWN_MS ? LINK_DOWN : {};
  }

  /** Notes whether the wallet is catching up, because a crash during that time is followed by a restart. */
  function judgeSyncing({
    wallet,
    node,
    behind,
    phase,
    answer,
    logActive,
    record,
  }: Picture): Patch {
    const scanning = phase.phase === "scanning";
    if (wallet && node) program.syncing = behind;
    // A wallet may crash in its first batch of blocks, before it has a height. Silence alone doesn't end a scan.
    else if (phase.confident && record.passwordVerified && (answer || scanning)) {
      program.syncing = scanning;
    } else if (!logActive) return {};
    const isAhead = behind && wallet! > (record.syncHeight ?? 0);
    return { isSyncing: program.syncing, ...(isAhead && { syncHeight: wallet }) };
  }

  function judgeStatus({ record: { status }, answer }: Picture): Patch {
    const procAlive = isAlive(program.child);
    const isPromoted = shouldPromoteToRunning({ status, procAlive, rpcAnswered: answer !== null });
    return isPromoted ? { status: "running", rpcUrl: program.rpcUrl } : {};
  }

  const judgeFile = (): Patch =>
    isSpared(program.launch.walletFile) ? {} : { fileFault: program.copy.findFault() };

  /** A scan that isn't saved would be lost if the program had to be killed. */
  async function prepareRestart(): Promise<void> {
    const { isRestartDue, fileFault } = getSimplewalletState();
    if (isSaving || !program.fetchesAssetList || isRestartDue || fileFault) return;
    isSaving = true;
    try {
      const isFull = isDiskFull(program.copy.path);
      setSimplewalletState({ isDiskFull: isFull });
      if (isFull) return;
      await jsonRpcCall({ url: program.rpcUrl, method: "store", timeoutMs: STORE_TIMEOUT_MS });
      if (!stopped) setSimplewalletState({ isRestartDue: true });
    } catch (error) {
      console.warn("[sw] the first scan could not be saved:", (error as Error).message);
    } finally {
      isSaving = false;
    }
  }

  async function tick(): Promise<void> {
    if (busy || stopped || !isAlive(program.child)) return;
    busy = true;
    try {
      noticeNap();
      const evidence = await reader.gather(() => stopped);
      if (!evidence) return;
      const { answer, daemonHeight } = evidence;
      const isBehindUpgrade = await upgrade.judge(answer?.height ?? null, daemonHeight);
      if (stopped) return;
      const hasForgotten = program.copy.hasForgotten();
      const missesUpgrade = hasForgotten || isBehindUpgrade;
      const picture = { ...look(evidence), missesUpgrade, hasForgotten };
      if (hasForgotten) picture.pendingFullScan = false;
      noteReadHeight(program.launch.walletFile, picture);
      const verdicts = [
        report,
        judgeFile,
        judgeScan,
        judgeHealth,
        judgeLink,
        judgeSyncing,
        judgeStatus,
      ];
      const patches = verdicts.map((judge) => judge(picture));
      setSimplewalletState(Object.assign({}, ...patches) as Patch);
      if (picture.answer && picture.daemonHeight && picture.phase.phase === "connected") {
        // Not awaited: the ticks must notice if the program falls silent while it saves.
        void prepareRestart();
      }
    } catch (error) {
      console.warn("[sw] sync monitor tick failed:", (error as Error).message);
    } finally {
      busy = false;
    }
  }

  return {
    tick,
    noteWake,
    isDeaf: deafness.isDeaf,
    readNewLog: reader.readNewLog,
    /** Called when another caller got an answer: the wallet's silence is measured from it. */
    noteAnswer(): void {
      health.sample({ rpcAnswered: true });
      // The user shouldn't wait for the next round to learn whether the wallet has been read.
      void tick();
    },
    start(): void {
      timer = setInterval(() => void tick(), SYNC_POLL_MS).unref();
    },
    /** A tick that is still running no longer changes the state. */
    stop(): void {
      stopped = true;
      clearInterval(timer);
    },
  };
}

export function stopSyncMonitor(): void {
  monitor?.stop();
  monitor = null;
}

export function startSyncMonitor(program: Program): void {
  stopSyncMonitor();
  monitor = createSyncMonitor(program);
  monitor.start();
}

/** "stopping" stays, so that a late answer can't revive a program on its way out. */
export function shouldPromoteToRunning({
  status,
  procAlive = false,
  rpcAnswered = false,
}: {
  status?: ProcessStatus;
  procAlive?: boolean;
  rpcAnswered?: boolean;
}): boolean {
  return procAlive && rpcAnswered && status !== "running" && status !== "stopping";
}

function noteReadHeight(walletFile: string, { wallet, node }: Picture): void {
  if (!wallet) return;
  const before = readHeights.get(walletFile) ?? 0;
  const isLost = (height: number) => height < before - LOST_BLOCKS;
  // A program that dies before it saves also sets the wallet back, but then the node still has the blocks. The node's
  // height may be some seconds old, so the wallet's earlier height is kept until the loss is certain.
  if (isLost(wallet) && !(node && isLost(node))) return;
  readHeights.set(walletFile, wallet);
  if (!isLost(wallet)) return;
  console.warn(`[sw] the wallet fell from block ${before} to ${wallet}: it needs a rescan`);
  markDueRescan();
}

function look(evidence: Evidence): Omit<Picture, "missesUpgrade" | "hasForgotten"> {
  const record = getSimplewalletState();
  const wallet = evidence.answer?.height ?? null;
  const node = evidence.daemonHeight ?? record.daemonHeight ?? null;
  const behind = !!wallet && !!node && wallet < node - SYNC_BEHIND_THRESHOLD;
  const pendingFullScan = pendingFullScanActive();
  const phase = deriveSyncPhase({
    walletHeight: wallet,
    daemonHeight: node,
    loggedHeight: evidence.logProgress.syncHeight,
    rpcTimeoutStreak: evidence.timeoutStreak,
    pendingFullScan,
  });
  return { ...evidence, record, wallet, node, behind, pendingFullScan, phase };
}

/** The evidence itself, without a verdict. */
function report(picture: Picture): Patch {
  const { daemonHeight, isNodeSyncing, logProgress, record, missesUpgrade } = picture;
  // The page keeps showing what was known before.
  const answer = picture.hasForgotten ? null : picture.answer;
  return {
    missesUpgrade,
    ...(answer && { walletHeight: answer.height, isViewOnly: answer.isViewOnly }),
    ...(answer?.transfersCount != null && { transfersCount: answer.transfersCount }),
    ...(daemonHeight && { daemonHeight, isNodeSyncing }),
    ...newProgress(logProgress, record),
  };
}
