// Restarts the wallet program once after a wallet's first scan, while the user does nothing. Until then, a payment may
// wait half a minute for a silent server.
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { readConfiguration } from "../../lib/page/configuration.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { currentSession, getSessionPassword, state } from "../state.js";
import { isUnlockInProgress } from "../unlock-state.js";
import { restartWallet } from "./restart.js";

const QUIET_MS = 15_000;
const USER_INPUT = ["pointerdown", "pointermove", "keydown", "wheel"];

let lastInputAt = Date.now();

export function initRestartAfterScan(): void {
  for (const event of USER_INPUT) {
    addEventListener(event, () => (lastInputAt = Date.now()), { capture: true, passive: true });
  }
}

/** Called with every report of a wallet that has caught up. */
export function restartAfterScan({ isRestartDue }: SimplewalletState): void {
  if (isRestartDue && isQuiet()) void runSingleFlight("restart-after-scan", restart);
}

async function restart(): Promise<void> {
  const isCurrent = currentSession();
  const { companionEnabled } = await readConfiguration();
  // A payment that was asked for in the browser doesn't show here.
  if (companionEnabled || !isCurrent() || !isQuiet()) return;
  // A failed start is repeated.
  await restartWallet({ isAutomatic: true }).catch(() => {});
}

function isQuiet(): boolean {
  const isWorking = state.sendInProgress || state.uiBusy || state.intentionalBackendStop;
  // The user may be reading a payment's confirmation.
  const isAsked = document.querySelector("dialog[open]") !== null;
  const isIdle = Date.now() - lastInputAt >= QUIET_MS;
  return Boolean(getSessionPassword()) && !isUnlockInProgress() && !isWorking && !isAsked && isIdle;
}
