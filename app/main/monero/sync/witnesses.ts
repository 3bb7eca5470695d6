// What can be learned about the open wallet. The program answers no call while it reads blocks, so the link
// to its node and its processor time are heard as well.
import { isAnswered } from "../../request-errors.js";
import { createCpuWatch } from "../../wallet-program/cpu-time.js";
import { type ProbeOutcome, SYNC_BEHIND_THRESHOLD } from "../../wallet-program/sync-phase.js";
import { isTimeout, jsonRpcCall } from "../rpc/calls.js";
import { daemonRpcUrl } from "../rpc/daemon-url.js";
import type { Program } from "../running-program.js";
import { getMoneroState } from "../state.js";

/** With its lock free the wallet answers within milliseconds. */
const SCAN_DETECT_MS = 4_000;
/** For a wallet that nothing is known of yet, or that was silent the time before. */
const SHORT_DETECT_MS = 1_000;
const NODE_TIMEOUT_MS = 6_000;
/** For a few new blocks. Whatever takes longer shows as a scan. */
const NEW_BLOCKS_TIMEOUT_MS = 4_000;
/** So many failures in a row are no accident: the link rests for three beats after a connection that died. */
const NODE_FAILURE_LIMIT = 4;
/** Each call to a wallet in the middle of a scan leaves a connection that nothing accepts. */
const SCAN_PROBE_EVERY = 6;
const SKIP_AFTER_TIMEOUTS = 2;

export interface Evidence {
  probe: ProbeOutcome;
  /** Null without an answer. */
  walletHeight: number | null;
  /** Calls in a row that timed out: the program reads blocks, or hangs. */
  timeoutStreak: number;
  /** How far up the program has fetched blocks, where it doesn't answer itself. */
  fetchedHeight: number | null;
  /** The program works although it doesn't answer. */
  active: boolean;
  /** Null when the node was not asked or gave none. */
  daemonHeight: number | null;
  nodeUnreachable: boolean;
}

export function createWitnesses(program: Program) {
  const { child, link, rpcUrl } = program;
  const isCpuBusy = createCpuWatch(child.pid);
  let timeoutStreak = 0;
  let nodeFailures = 0;
  let lastFetchedHeight: number | null = null;

  function isKnownToScan(): boolean {
    const target = (getMoneroState().daemonHeight ?? 0) - SYNC_BEHIND_THRESHOLD;
    const fetched = link.readHeight() ?? 0;
    return timeoutStreak >= SKIP_AFTER_TIMEOUTS && fetched > 0 && fetched < target;
  }

  async function askWallet(beat: number): Promise<Pick<Evidence, "probe" | "walletHeight">> {
    if (isKnownToScan() && beat % SCAN_PROBE_EVERY !== 0) {
      return { probe: "skipped", walletHeight: null };
    }
    const hasAnswered = getMoneroState().walletHeight && !timeoutStreak;
    const timeoutMs = hasAnswered ? SCAN_DETECT_MS : SHORT_DETECT_MS;
    try {
      const { result } = await jsonRpcCall({
        url: rpcUrl,
        method: "get_height",
        params: {},
        timeoutMs,
      });
      timeoutStreak = 0;
      return { probe: "answered", walletHeight: readHeightOf(result) };
    } catch (error) {
      timeoutStreak = isTimeout(error) ? timeoutStreak + 1 : 0;
      return { probe: isAnswered(error) ? "answered" : "unanswered", walletHeight: null };
    }
  }

  /** By itself the program looks for them only every twenty seconds. */
  async function readNewBlocks(beat: number) {
    const timeoutMs = NEW_BLOCKS_TIMEOUT_MS;
    const call = { url: rpcUrl, method: "refresh", params: {}, timeoutMs };
    await jsonRpcCall(call).catch(() => {});
    return askWallet(beat);
  }

  async function lookForWork(): Promise<Pick<Evidence, "fetchedHeight" | "active">> {
    const fetchedHeight = link.readHeight();
    const hasFetched = fetchedHeight !== null && fetchedHeight !== lastFetchedHeight;
    lastFetchedHeight = fetchedHeight;
    return { fetchedHeight, active: hasFetched || (await isCpuBusy()) };
  }

  /** On the wallet's own way to its node, which may take what the application would refuse. */
  async function askNode(): Promise<number | null> {
    const url = daemonRpcUrl(link.address);
    const call = { url, method: "get_info", params: {}, timeoutMs: NODE_TIMEOUT_MS };
    const reply = await jsonRpcCall(call).catch(() => null);
    const height = readHeightOf(reply?.result);
    nodeFailures = height ? 0 : nodeFailures + 1;
    return height;
  }

  return {
    /** Null when the wallet was given up while it was heard. */
    async hear(
      beat: number,
      { isNodeDue, isGivenUp }: { isNodeDue: boolean; isGivenUp: () => boolean },
    ): Promise<Evidence | null> {
      let wallet = await askWallet(beat);
      if (isGivenUp()) return null;
      const hasAnswered = wallet.probe === "answered";
      const work = hasAnswered ? { fetchedHeight: null, active: false } : await lookForWork();
      if (isGivenUp()) return null;
      const { daemonHeight: knownHeight, isScanning } = getMoneroState();
      // The end of a scan is certain only beside a height that is as new.
      const mayHaveArrived = isScanning && wallet.walletHeight;
      const mustAsk = isNodeDue || nodeFailures > 0 || !knownHeight || mayHaveArrived;
      const daemonHeight = mustAsk ? await askNode() : null;
      if (isGivenUp()) return null;
      // Whoever has just opened the wallet asks first what it held so far.
      const hasNewBlocks = beat > 0 && (daemonHeight ?? 0) > (wallet.walletHeight ?? Infinity);
      if (hasNewBlocks) {
        wallet = await readNewBlocks(beat);
        if (isGivenUp()) return null;
      }
      const nodeUnreachable = nodeFailures >= NODE_FAILURE_LIMIT && !work.active;
      return { ...wallet, ...work, timeoutStreak, daemonHeight, nodeUnreachable };
    },
    /** Time asleep proves nothing. */
    forgetFailures(): void {
      timeoutStreak = 0;
      nodeFailures = 0;
    },
  };
}

function readHeightOf(result: unknown): number | null {
  const { height } = (result ?? {}) as { height?: unknown };
  return typeof height === "number" && height > 0 ? height : null;
}
