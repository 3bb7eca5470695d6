// The wallet program often ends unnoticed while the computer is asleep.
import { getLiveProgram } from "../running-program.js";
import { getMoneroState, NO_LIVE_SCAN, sendMoneroState, setMoneroState } from "../state.js";
import { getWatch, stopSyncMonitor } from "./monitor.js";

export function handleSystemResume(): void {
  const { status } = getMoneroState();
  if (!getLiveProgram() && (status === "running" || status === "starting")) {
    stopSyncMonitor();
    setMoneroState({ status: "stopped", rpcUrl: null, ...NO_LIVE_SCAN });
    return;
  }
  getWatch()?.noteWake();
  // Makes the page assess the state again, instead of trusting what it saw before.
  sendMoneroState();
}
