// What the managed Monero wallet program is doing.
import type { MoneroState } from "../../contract/records/monero.js";
import { createProgramState } from "../wallet-program/program-state.js";

/** Resets everything that describes a live scan: a program that has died mustn't appear to be scanning. */
export const NO_LIVE_SCAN = {
  walletHeight: null,
  isSyncing: false,
  isScanning: false,
  scanIsFullScan: false,
  scanEtaMs: null,
  scanBlocksRemaining: null,
  syncStalled: false,
  walletUnresponsive: false,
  missesUpgrade: false,
  chainProblem: null,
  recoveryAdvised: false,
  nodeUnreachable: false,
  isNodeSyncing: false,
} satisfies Partial<MoneroState>;

export const {
  init,
  getState: getMoneroState,
  updateState: setMoneroState,
  sendNow: sendMoneroState,
} = createProgramState("monero:state");
