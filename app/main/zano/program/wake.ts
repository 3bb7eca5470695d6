import { getLiveProgram } from "./program.js";
import { getSimplewalletState, NO_LIVE_SCAN, sendStateNow, setSimplewalletState } from "./state.js";
import { getSyncMonitor } from "./sync-monitor.js";

/** Sleep is the usual way in which the wallet program dies unnoticed. `napMs` is 0 when it isn't known. */
export function handleSystemResume(napMs: number): void {
  const { status } = getSimplewalletState();
  if (!getLiveProgram() && (status === "running" || status === "starting")) {
    setSimplewalletState({ status: "stopped", isSyncing: false, ...NO_LIVE_SCAN });
    return;
  }
  getSyncMonitor()?.noteWake(napMs);
  sendStateNow();
}
