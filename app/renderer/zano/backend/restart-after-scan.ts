// Restarts the wallet program after a wallet's first scan, but only if payments would otherwise wait half a minute for
// a silent server, and only while the user does nothing. In all other cases, the next lock is early enough.
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { readConfiguration } from "../../lib/page/configuration.js";
import { paintSyncDetails } from "../../lib/sync/sync-details.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { currentSession, getSessionPassword, state } from "../state.js";
import { isUnlockInProgress } from "../unlock-state.js";
import { setConnectionStatus } from "../views.js";
import { isRestartDue, readProgramState } from "./program-state.js";
import { restartWallet } from "./restart.js";

const QUIET_MS = 15_000;
const LOOK_PAUSE_MS = 100;
const USER_INPUT = ["pointerdown", "pointermove", "keydown", "wheel"];

let lastInputAt = Date.now();

export function initRestartAfterScan(): void {
  for (const event of USER_INPUT) {
    addEventListener(event, () => (lastInputAt = Date.now()), { capture: true, passive: true });
  }
}

/**
 * Called with every report of a wallet that has caught up. The reports of a restart change nothing on the page;
 * `showBackend` shows the latest one afterwards.
 */
export function restartAfterScan(
  { isRestartUrgent }: SimplewalletState,
  showBackend: () => void,
): void {
  if (!isRestartUrgent || !isQuiet()) return;
  void runSingleFlight("restart-after-scan", () => restart(showBackend));
}

async function restart(showBackend: () => void): Promise<void> {
  const isCurrent = currentSession();
  const config = await readConfiguration();
  if (!isRestartDue(config) || !isCurrent() || !isQuiet()) return;
  state.restartInProgress = true;
  setConnectionStatus({ phase: "connecting", reason: "Restarting the wallet program…" });
  paintSyncDetails({ isRestarting: true });
  try {
    await restartWallet({ isAutomatic: true });
    await waitForHeights();
  } catch {
    // A failed start is repeated.
  } finally {
    state.restartInProgress = false;
    showBackend();
  }
}

/** Until the new program has reported them, the wallet would look as if it had never been read. */
async function waitForHeights(): Promise<void> {
  const isOpening = ({ status, isScanning, walletHeight, daemonHeight }: SimplewalletState) =>
    status === "running" && !isScanning && (walletHeight == null || !daemonHeight);
  while (state.restartInProgress && isOpening(await readProgramState())) {
    await new Promise((resolve) => setTimeout(resolve, LOOK_PAUSE_MS));
  }
}

function isQuiet(): boolean {
  const isWorking = state.uiBusy || state.intentionalBackendStop;
  // The user may be reading a payment's confirmation.
  const isAsked = document.querySelector("dialog[open]") !== null;
  const isIdle = Date.now() - lastInputAt >= QUIET_MS;
  return Boolean(getSessionPassword()) && !isUnlockInProgress() && !isWorking && !isAsked && isIdle;
}
