// Notices when the backend's reports no longer come: what the sidebar shows would then stay as it is.
import type { SimplewalletState } from "../../bridge/records/zano.js";
import { paintSyncDetails } from "../lib/sync/sync-details.js";
import { state } from "./state.js";

const STATE_FRESH_MS = 30_000;
const FRESHNESS_CHECK_MS = 5000;

let lastState: SimplewalletState | null = null;
let lastStateAt = 0;

export function noteStateBroadcast(backend: SimplewalletState): void {
  lastState = backend;
  lastStateAt = Date.now();
}

function check(): void {
  const isExpected = lastState?.status === "running" || lastState?.status === "starting";
  if (!isExpected || state.rescanInProgress || Date.now() - lastStateAt <= STATE_FRESH_MS) return;
  // What the last report said of the node is as old as the rest.
  const silence = { daemonLinkDown: false, walletUnresponsive: true, lastAnswerAt: lastStateAt };
  paintSyncDetails({ ...lastState, ...silence });
}

/** Reports, and restarts nothing. */
export function startSyncFreshnessWatchdog(): void {
  setInterval(check, FRESHNESS_CHECK_MS);
}
