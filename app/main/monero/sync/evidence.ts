// Gathers what can be learned about the open wallet. The program answers no calls while it reads blocks, so its
// connection to the node and its processor time are observed as well.
import { isAnswered } from "../../request-errors.js";
import { createCpuWatch } from "../../wallet-program/cpu-time.js";
import { refusalCodeOf } from "../../wallet-program/json-rpc.js";
import { type ProbeOutcome, SYNC_BEHIND_THRESHOLD } from "../../wallet-program/sync-phase.js";
import { isTimeout, jsonRpcCall } from "../rpc/calls.js";
import { daemonRpcUrl } from "../rpc/daemon-url.js";
import { FAILURE_CODE } from "../rpc/refusal-codes.js";
import type { Program } from "../running-program.js";
import { getMoneroState } from "../state.js";
import { isNodeSyncing } from "./node-height.js";
import { readNewBlocks } from "./other-chain.js";

/** A wallet that isn't busy answers within milliseconds. */
const SCAN_DETECT_MS = 4_000;
/** The limit for a wallet that nothing is known about yet, or that didn't answer last time. */
const SHORT_DETECT_MS = 1_000;
const NODE_TIMEOUT_MS = 6_000;
/** Enough for a few new blocks. Anything that takes longer is shown as a scan. */
const NEW_BLOCKS_MS = 4_000;
/** A failure is worth waiting for: it may be the program's last answer for a long time. */
const READ_TIMEOUT_MS = 15 * 60_000;
/**
 * This many failures in a row are no coincidence: after a connection has died, the link refuses requests for
 * three beats.
 */
const NODE_FAILURE_LIMIT = 4;
/** Each call to a wallet in the middle of a scan leaves a connection behind that is never accepted. */
const SCAN_PROBE_EVERY = 6;
const SKIP_AFTER_TIMEOUTS = 2;

export interface Evidence {
  probe: ProbeOutcome;
  /** Null if there was no answer. */
  walletHeight: number | null;
  /** How many calls in a row have timed out: the program is reading blocks, or it hangs. */
  timeoutStreak: number;
  /** The height up to which the program has fetched blocks, if it doesn't answer itself. */
  fetchedHeight: number | null;
  /** Whether the program is working although it doesn't answer. */
  active: boolean;
  /** Null if the node wasn't asked or didn't say. */
  daemonHeight: number | null;
  /** Only known together with the node's height. */
  isNodeSyncing: boolean;
  nodeUnreachable: boolean;
}

/** `onFailedRead` is called when the program can't read the node's blocks. */
export function createEvidenceReader(program: Program, onFailedRead: () => Promise<void>) {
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

  /** The program itself only looks for new blocks every twenty seconds. */
  async function followChain(beat: number) {
    const call = { url: rpcUrl, method: "refresh", params: {}, timeoutMs: READ_TIMEOUT_MS };
    const reading = readNewBlocks(() => jsonRpcCall(call)).then(
      () => {},
      (error) => (refusalCodeOf(error) === FAILURE_CODE ? onFailedRead() : undefined),
    );
    const isLong = new Promise<void>((resolve) => setTimeout(resolve, NEW_BLOCKS_MS).unref());
    await Promise.race([reading, isLong]);
    return askWallet(beat);
  }

  async function lookForWork(): Promise<Pick<Evidence, "fetchedHeight" | "active">> {
    const fetchedHeight = link.readHeight();
    const hasFetched = fetchedHeight !== null && fetchedHeight !== lastFetchedHeight;
    lastFetchedHeight = fetchedHeight;
    return { fetchedHeight, active: hasFetched || (await isCpuBusy()) };
  }

  /** Uses the wallet's own connection to its node, which may accept what the application would refuse. */
  async function askNode(): Promise<Pick<Evidence, "daemonHeight" | "isNodeSyncing">> {
    const url = daemonRpcUrl(link.address);
    const call = { url, method: "get_info", params: {}, timeoutMs: NODE_TIMEOUT_MS };
    const reply = await jsonRpcCall(call).catch(() => null);
    const daemonHeight = readHeightOf(reply?.result);
    nodeFailures = daemonHeight ? 0 : nodeFailures + 1;
    return { daemonHeight, isNodeSyncing: isNodeSyncing(reply?.result ?? {}) };
  }

  return {
    /** Null if the wallet was given up in the meantime. */
    async gather(
      beat: number,
      { isNodeDue, isGivenUp }: { isNodeDue: boolean; isGivenUp: () => boolean },
    ): Promise<Evidence | null> {
      let wallet = await askWallet(beat);
      if (isGivenUp()) return null;
      const hasAnswered = wallet.probe === "answered";
      const work = hasAnswered ? { fetchedHeight: null, active: false } : await lookForWork();
      if (isGivenUp()) return null;
      const { daemonHeight: knownHeight, isScanning, chainProblem } = getMoneroState();
      // The end of a scan is only certain if the node's height is just as recent.
      const mayHaveArrived = isScanning && wallet.walletHeight;
      const mustAsk = isNodeDue || nodeFailures > 0 || !knownHeight || mayHaveArrived;
      const node = mustAsk ? await askNode() : { daemonHeight: null, isNodeSyncing: false };
      if (isGivenUp()) return null;
      // Right after the wallet was opened, the page first asks for what it held so far.
      const hasNewBlocks = beat > 0 && (node.daemonHeight ?? 0) > (wallet.walletHeight ?? Infinity);
      // Each attempt to read another chain fetches its blocks again, and the program makes enough of them by itself.
      if (hasNewBlocks && !chainProblem) {
        wallet = await followChain(beat);
        if (isGivenUp()) return null;
      }
      const nodeUnreachable = nodeFailures >= NODE_FAILURE_LIMIT && !work.active;
      return { ...wallet, ...work, ...node, timeoutStreak, nodeUnreachable };
    },
    /** The time asleep proves nothing. */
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
