// Notices when the backend's reports no longer come: what the sidebar shows would then stay as it is.
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { paintSyncDetails } from "../../lib/sync/sync-details.js";
import { state } from "../state.js";

const STATE_FRESH_MS = 30_000;
const FRESHNESS_CHECK_MS = 5000;

let lastState: SimplewalletState | null = null;
let silentSince = 0;
let lastCheckAt = Date.now();

export function noteStateBroadcast(backend: SimplewalletState): void {
  lastState = backend;
  silentSince = Date.now();
}

/** Reports, and restarts nothing. */
export function startSyncFreshnessWatchdog(): void {
  setInterval(check, FRESHNESS_CHECK_MS);
}

function check(): void {
  const now = Date.now();
  // Nothing is reported while the computer sleeps.
  if (now - lastCheckAt > STATE_FRESH_MS) silentSince = now;
  lastCheckAt = now;

  const isExpected = lastState?.status === "running" || lastState?.status === "starting";
  if (!isExpected || state.rescanInProgress || now - silentSince <= STATE_FRESH_MS) return;
  // What the last report said of the node is as old as the rest.
  const silence = { daemonLinkDown: false, walletUnresponsive: true, lastAnswerAt: silentSince };
  paintSyncDetails({ ...lastState, ...silence });
}
