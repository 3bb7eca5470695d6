// What the managed wallet program is doing. Every change goes through `setSimplewalletState`.
import type { ProcessStatus } from "../../../contract/records/wallet-program.js";
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { createProgramState } from "../../wallet-program/program-state.js";

/** Clears everything that describes a live scan, which a program that has ended must not keep claiming. */
export const NO_LIVE_SCAN = {
  isScanning: false,
  scanEtaMs: null,
  scanBlocksRemaining: null,
  scanBlocksPerSec: null,
  scanIsFullScan: false,
  syncStalled: false,
  walletUnresponsive: false,
  missesUpgrade: false,
  recoveryAdvised: false,
  isNodeSyncing: false,
} satisfies Partial<SimplewalletState>;

const { updateState, ...state } = createProgramState("simplewallet:state");
export const { init, getState: getSimplewalletState, sendNow: sendStateNow } = state;

let tellStatus: (status: ProcessStatus) => void = () => {};

/** Calls the listener for every status that is set, even an unchanged one. */
export function onStatusChange(listener: (status: ProcessStatus) => void): void {
  tellStatus = listener;
}

export function setSimplewalletState(patch: Partial<SimplewalletState>): void {
  updateState(patch);
  if (patch.status) tellStatus(patch.status);
}
