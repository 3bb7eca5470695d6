// Puts the state of a wallet backend into words, for every place that shows it.
import { describeMissedUpgrade } from "../../../contract/newest-version.js";
import type { PendingFullScan } from "../../../contract/records/configuration.js";
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { currentChain } from "../page/current-chain.js";
import { formatDuration, formatScanEta, formatSince } from "./scan-format.js";

/** What a backend reports, or what the page knows while none is running. */
export interface SyncRecord extends Partial<Omit<SimplewalletState, "daemonAddress" | "rpcUrl">> {
  /** Why the page's last refresh failed, or its last start of the backend. */
  syncProblem?: string | null;
  /** The node lacks much of what the wallet had read, and so does the wallet by now. */
  isNodeBehind?: boolean;
  /** Unless `isUnchanged`, the wallet may lack payments that only this rescan can restore. */
  dueRescan?: Pick<PendingFullScan, "isUnchanged">;
  /** The open wallet's files were moved or deleted. */
  hasLostFiles?: boolean;
  /** The wallet program is old, and couldn't read what the wallet had saved. */
  mayNeedNewerProgram?: boolean;
  /** The user's own node is never replaced automatically. */
  keepsNode?: boolean;
  /** The backend is saving the wallet, and then ends. */
  isSaving?: boolean;
  /** No wallet is open, so the backend has nothing to report. */
  isLocked?: boolean;
  /** The state of the page's own search for a node, while no backend is running. */
  nodeProbe?: "checking" | "reachable" | "switching" | "unreachable" | null;
}

interface Verdict {
  /** One or two words. */
  headline: string;
  /** The evidence for the headline, in at most about forty characters. */
  detail: string;
  hint: string;
  /** What the user can do about it; empty when nothing is wrong. */
  advice: string;
  /** "idle" when nothing is wrong and nothing is under way. */
  tone: "ok" | "warn" | "bad" | "idle";
  /** There is no sign of progress, so nothing on the page may look as if there were. */
  stale: boolean;
  pct: number | null;
  /** Restarting the backend may help. */
  canRetry: boolean;
}

export interface SyncDescriptor extends Verdict {
  rows: { label: string; value: string }[];
  knownHeight: number | null;
  blocksRemaining: number | null;
}

export interface DescribeSyncOptions {
  now?: number;
  nodeLabel?: string;
}

type PartialVerdict = Partial<Verdict> & Pick<Verdict, "headline" | "hint">;
type Figures = ReturnType<typeof readFigures>;

const PROBE_DETAILS = {
  unreachable: "Node not reachable",
  switching: "Switching node…",
  reachable: "Node ready",
  checking: "Checking the node…",
};

const LOCKED: PartialVerdict = {
  headline: "Locked",
  hint: "Unlock the wallet to connect it to the network.",
  tone: "idle",
  pct: null,
};

const SAVING: PartialVerdict = {
  headline: "Saving",
  detail: "This takes a few seconds",
  hint: "The wallet is being saved.",
  pct: null,
};

const STARTING: PartialVerdict = {
  headline: "Connecting",
  detail: "Starting the wallet…",
  hint: "The wallet backend is starting up.",
  pct: null,
};

const FULL_DISK: PartialVerdict = {
  headline: "Disk full",
  detail: "The scan can't be saved",
  hint: "Free some space on the disk, so that the wallet can save what it has read.",
  advice:
    "The wallet has read the whole chain, but can't save that, because the disk is full. Free some space; the wallet then saves by itself. If you close the application before that, the wallet has to read a part of the chain again.",
  pct: null,
};

const FULL_DISK_STOP: PartialVerdict = {
  headline: "Disk full",
  detail: "The wallet program has ended",
  hint: "The disk is full. Free some space, and then retry in the sync details.",
  advice:
    "The wallet program has ended, because it can't save the wallet on a full disk. Free some space, and then try again.",
  tone: "bad",
  stale: true,
  canRetry: true,
  pct: null,
};

/** True while the wallet reads the whole chain: balance and history are still incomplete. */
export function isFullScan(record: SyncRecord): boolean {
  const { status, isScanning, scanIsFullScan, scanConfident } = record;
  const isLive = status === "running" || status === "starting";
  return Boolean(isLive && isScanning && scanIsFullScan && scanConfident !== false);
}

export function describeSync(
  record: SyncRecord,
  { now = Date.now(), nodeLabel = "" }: DescribeSyncOptions = {},
): SyncDescriptor {
  const figures = readFigures(record);
  const { knownHeight, blocksRemaining, pct } = figures;
  const rows = [
    { label: "Wallet block", value: count(knownHeight) },
    {
      label: record.isNodeSyncing ? "Node's block" : "Network block",
      value: count(record.daemonHeight),
    },
    { label: "Blocks remaining", value: count(blocksRemaining) },
    { label: "Estimated time", value: formatScanEta(record.scanEtaMs) },
    { label: "Speed", value: formatRate(record.scanBlocksPerSec ?? 0) },
    { label: "Transfers found", value: count(record.transfersCount) },
    { label: "Last response", value: formatSince(record.lastAnswerAt, now) },
    { label: "Last block progress", value: formatSince(record.lastHeightProgressAt, now) },
    { label: "Node", value: nodeLabel },
  ].filter(({ value }) => value);

  return {
    detail: "",
    advice: "",
    tone: "warn",
    stale: false,
    canRetry: false,
    pct,
    ...judge(record, figures, now),
    rows,
    knownHeight,
    blocksRemaining,
  };
}

function readFigures(record: SyncRecord) {
  const { daemonHeight, isScanning, scanPct = null, scanBlocksRemaining = null } = record;
  // A scanning wallet may not have reported its own height for a long time.
  const countedHeight =
    isScanning && daemonHeight && scanBlocksRemaining !== null
      ? daemonHeight - scanBlocksRemaining
      : null;
  const knownHeight = countedHeight || record.walletHeight || null;

  let pct = scanPct;
  let blocksRemaining = scanBlocksRemaining;
  if (isScanning && knownHeight && daemonHeight) {
    // A wallet that is still scanning is never at 100 %.
    pct ??= Math.min(99, Math.floor((knownHeight * 100) / daemonHeight));
    if (daemonHeight > knownHeight) blocksRemaining ??= daemonHeight - knownHeight;
  }
  return { knownHeight, pct, blocksRemaining };
}

function count(value: number | null | undefined): string {
  return value?.toLocaleString("en-US") ?? "";
}

export function countBlocks(blocks: number): string {
  return `${count(blocks)} block${blocks === 1 ? "" : "s"}`;
}

function formatRate(blocksPerSec: number): string {
  if (blocksPerSec <= 0) return "";
  if (blocksPerSec >= 10) return `${count(Math.round(blocksPerSec))} blocks/sec`;
  return `${blocksPerSec.toFixed(blocksPerSec >= 1 ? 1 : 2)} blocks/sec`;
}

/** Returns the first verdict that applies. */
function judge(record: SyncRecord, figures: Figures, now: number): PartialVerdict {
  if (record.nodeProbe) return describeProbe(record.nodeProbe);
  if (record.isLocked) return LOCKED;
  if (record.isSaving) return SAVING;
  if (record.status !== "running" && record.status !== "starting") {
    return record.isDiskFull ? FULL_DISK_STOP : describeStop(record.syncProblem?.trim() ?? "");
  }
  if (record.hasLostFiles) {
    return {
      headline: "Files missing",
      detail: "This wallet can't be saved",
      hint: "This wallet's files were moved or deleted. Open sync details to see what you can do.",
      advice:
        "This wallet's files were moved or deleted, and without them it won't open again. Put them back into the wallets folder. If you can't, write down the seed phrase from Settings before you lock the wallet.",
      tone: "bad",
      pct: null,
    };
  }
  const trouble = describeTrouble(record, now);
  if (trouble) return trouble;
  // Nothing is read from a node that was never reached.
  if (record.isScanning && (record.daemonHeight || figures.pct !== null)) {
    return describeScan(record, figures);
  }
  if (record.status === "starting") return STARTING;
  if (record.isDiskFull) return FULL_DISK;
  if (record.isNodeBehind) {
    return {
      headline: "Node behind",
      detail: "This node is far behind",
      hint: "Newer payments are missing on this node. Click the arrows to switch to another one.",
      advice:
        "The node is on a different chain, or hasn't caught up, so newer payments are missing. Choose another node in Settings.",
      pct: null,
    };
  }
  if (record.dueRescan?.isUnchanged) {
    return {
      headline: "Rescan unfinished",
      detail: "The wallet is as it was before",
      hint: "The last rescan didn't finish. You can start it again in Settings → Rescan wallet.",
      advice:
        "The last rescan didn't finish, so the wallet is as it was before. You can start the rescan again in Settings.",
      pct: null,
    };
  }
  if (record.dueRescan) {
    return {
      headline: "Rescan needed",
      detail: "Balances may be wrong",
      hint: "Open Settings → Rescan wallet to make your balances and history complete again.",
      advice:
        "A node with a much shorter chain may have made this wallet lose payments. Your coins are safe, but balances and history may be wrong until you rescan the wallet in Settings.",
      pct: null,
    };
  }
  // A wallet that hasn't answered yet may be far behind.
  if (!record.walletHeight) return STARTING;
  if (!record.daemonHeight) return describeProbe("checking");
  if (record.isNodeSyncing) {
    return {
      headline: "Node behind",
      detail: `The node is at block ${count(record.daemonHeight)}`,
      hint: "The node is still catching up with the network. Until it has, newer payments may be missing here.",
      advice:
        "The node is still catching up with the network, and the wallet follows it. Until it has, your balance and history may lack newer payments. You can wait, or choose another node in Settings.",
      pct: null,
    };
  }
  return {
    headline: "Connected",
    detail: `Block ${count(record.walletHeight)}`,
    hint: "The wallet is up to date with the network.",
    tone: "ok",
    pct: null,
  };
}

function describeStop(problem: string): PartialVerdict {
  const stopped = { headline: "Offline", tone: "bad", pct: null } as const;
  if (!problem) return { ...stopped, hint: "The wallet backend is not running." };
  return {
    ...stopped,
    detail: problem,
    hint: problem,
    advice: `The wallet could not be started: ${problem} The app tries again by itself.`,
    stale: true,
    canRetry: true,
  };
}

function describeProbe(probe: keyof typeof PROBE_DETAILS): PartialVerdict {
  const detail = PROBE_DETAILS[probe];
  // The page looks for a node only while no wallet is open.
  if (probe === "reachable") return { ...LOCKED, detail };
  if (probe !== "unreachable") {
    return {
      headline: "Connecting",
      detail,
      hint: "Checking that the node is reachable.",
      pct: null,
    };
  }
  return {
    headline: "Offline",
    detail,
    hint: "Cannot reach the node. Check your internet connection, or choose another node in Settings.",
    advice:
      "The app cannot reach the node it is set to use, and keeps trying. Check your internet connection first. If it works, the node may be down or full: choose another one in Settings.",
    tone: "bad",
    stale: true,
    pct: null,
  };
}

/** Reasons why a running backend makes no progress. Causes come before their effects. */
function describeTrouble(record: SyncRecord, now: number): PartialVerdict | null {
  const stuck = { stale: true, canRetry: true };
  const timeSince = (at?: number | null) => (at ? formatDuration(now - at) : "");

  if (record.daemonLinkDown) {
    // A node that was never reached can't have been lost.
    if (!record.daemonHeight) return describeProbe("unreachable");
    const outlook = record.keepsNode
      ? "the node is down, and the wallet reconnects when it is back."
      : "the wallet reconnects by itself, to another node if this one stays unreachable.";
    return {
      ...stuck,
      headline: record.keepsNode ? "Offline" : "Reconnecting",
      tone: record.keepsNode ? "bad" : "warn",
      detail: "Node connection lost",
      hint: "Lost connection to the node. Check your internet connection, or click the arrows to switch to another node.",
      advice: `The wallet lost its connection to the node. Check your internet connection. If it works, ${outlook}`,
    };
  }
  if (record.missesUpgrade) {
    const explanation = describeMissedUpgrade(currentChain());
    return {
      ...stuck,
      headline: "Update needed",
      detail: "This version is too old",
      hint: explanation,
      advice: explanation,
    };
  }
  if (record.walletUnresponsive) {
    const silence = timeSince(record.lastAnswerAt);
    return {
      ...stuck,
      headline: "Not responding",
      detail: silence ? `No response for ${silence}` : "The wallet stopped answering",
      hint: "The wallet backend has stopped answering. Open sync details to restart it.",
      advice:
        "The wallet backend is running but no longer answering, so there is no way to tell what it is doing. Restarting it on the same node usually clears this.",
      tone: "bad",
    };
  }
  if (record.syncStalled) {
    const standstill = timeSince(record.lastHeightProgressAt);
    return {
      ...stuck,
      headline: "Sync stalled",
      detail: standstill ? `No block progress for ${standstill}` : "Block progress stopped",
      hint: "The wallet is answering but its scan has stopped moving. Open sync details to restart it.",
      advice:
        "The wallet is still answering, but the block it has reached has not moved for a while. Restarting it on the same node usually clears this.",
    };
  }
  const problem = record.syncProblem?.trim();
  if (!problem) return null;
  return {
    ...stuck,
    headline: "Sync failed",
    detail: problem,
    hint: problem,
    advice: `The last attempt to read new blocks failed: ${problem}`,
    tone: "bad",
  };
}

function describeScan(record: SyncRecord, figures: Figures): PartialVerdict {
  const { daemonHeight, scanEtaMs } = record;
  const { pct, blocksRemaining, knownHeight } = figures;
  const left = blocksRemaining ? `${countBlocks(blocksRemaining)} to go` : "";
  const progress = [formatScanEta(scanEtaMs), left].filter(Boolean).join(" · ");
  // A wallet that has caught up may be busy for a while, but not with the whole chain.
  const reading =
    daemonHeight && !knownHeight ? `Reading ${countBlocks(daemonHeight)}` : "Reading the chain";
  const heights =
    knownHeight && daemonHeight ? `Block ${count(knownHeight)} of ${count(daemonHeight)} — ` : "";
  return {
    headline: pct === null ? "Scanning…" : `Scanning ${pct}%`,
    detail: progress || reading,
    hint: `${heights}balances and history update when the scan finishes.`,
  };
}
