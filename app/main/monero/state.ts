// The one record that says what the managed wallet program is doing. Every change of it reaches the window.
import type { MoneroState } from "../../bridge/records/monero.js";
import { createPushedState } from "../wallets/pushed-state.js";

/** Whatever claims something about a live scan: a dead program must not go on asserting it. */
export const NO_LIVE_SCAN = {
  walletHeight: null,
  isSyncing: false,
  isScanning: false,
  scanIsFullScan: false,
  scanEtaMs: null,
  scanBlocksRemaining: null,
  syncStalled: false,
  walletUnresponsive: false,
  recoveryAdvised: false,
} satisfies Partial<MoneroState>;

export const {
  init,
  getState: getMoneroState,
  updateState: setMoneroState,
} = createPushedState("monero:state", { status: "stopped" });
