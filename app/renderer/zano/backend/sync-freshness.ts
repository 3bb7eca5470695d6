// Notices when the backend's reports stop coming, which would freeze what the sidebar shows.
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

/** Only reports the silence; it restarts nothing. */
export function startSyncFreshnessWatchdog(): void {
  setInterval(check, FRESHNESS_CHECK_MS);
}

function check(): void {
  const now = Date.now();
  // No reports come while the computer sleeps.
  if (now - lastCheckAt > STATE_FRESH_MS) silentSince = now;
  lastCheckAt = now;

  const isExpected = lastState?.status === "running" || lastState?.status === "starting";
  if (!isExpected || state.rescanInProgress || now - silentSince <= STATE_FRESH_MS) return;
  // What the last report said about the node is just as old.
  const silence = { daemonLinkDown: false, walletUnresponsive: true, lastAnswerAt: silentSince };
  paintSyncDetails({ ...lastState, ...silence });
}
