// Signs of how the wallet program is doing, apart from the heights that it reports.
import type { ProcessStatus } from "../../../contract/records/wallet-program.js";
import type { ProbeOutcome } from "../../wallet-program/sync-phase.js";

const FULL_SCAN_MARKERS = [
  "wallet is getting fully resynced",
  "unable to load history data from wallet file",
];
/** An ordinary reorganisation of the chain detaches blocks too, so these never claim a full scan. */
const SYNC_MARKERS = ["detaching blockchain", "resync initiated", "will be resynced"];

/** A wallet that has answered the monitor counts as ready, even when it is too busy for the start's own probe. */
export function shouldAcceptBusyReady({ procAlive = false, walletHeightKnown = false } = {}) {
  return procAlive && walletHeightKnown;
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

export function scanMarkers(text: string | null | undefined): {
  syncing: boolean;
  fullScan: boolean;
} {
  const lower = (text ?? "").toLowerCase();
  const fullScan = FULL_SCAN_MARKERS.some((marker) => lower.includes(marker));
  return { syncing: fullScan || SYNC_MARKERS.some((marker) => lower.includes(marker)), fullScan };
}

/** A scan from the first block lets the program fetch its list of assets again, until its next start. */
export const bringsAssetListBack = (text: string): boolean =>
  /Reseting genesis block|Wallet is getting fully resynced/.test(text);

/** The program prints the wallet's address right after it has read the wallet file. */
export function readLoadedAddress(lines: string): string | undefined {
  return /Loaded wallet file .* with public address (\w+)/.exec(lines)?.[1];
}

/** The Zano wallet ends every pass with this line, including the empty ones at the tip of the chain. */
export function countRefreshPasses(text: string): number {
  return text.match(/Refresh done, blocks received: \d+/g)?.length ?? 0;
}

/**
 * Tells a server that has stopped accepting connections from a busy one: the refresh runs on the
 * thread that serves calls, so a wallet that finishes passes but answers no call will never answer.
 */
export function createDeafRpcDetector({ probes = 4, passes = 3 } = {}) {
  let unanswered = 0;
  let passesSince = 0;
  const isDeaf = () => unanswered >= probes && passesSince >= passes;
  const reset = () => {
    unanswered = 0;
    passesSince = 0;
  };
  return {
    reset,
    isDeaf,
    note(probe: ProbeOutcome, refreshPasses = 0): boolean {
      if (probe === "answered") reset();
      if (probe === "unanswered") {
        unanswered += 1;
        passesSince += refreshPasses;
      }
      return isDeaf();
    },
  };
}
