// What the managed wallet program is doing. Every change goes through `setSimplewalletState`.
import type { ProcessStatus } from "../../../contract/records/wallet-program.js";
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { createProgramState } from "../../wallet-program/program-state.js";

/** Whatever claims something about a live scan: a dead program must not go on asserting it. */
export const NO_LIVE_SCAN = {
  isScanning: false,
  scanEtaMs: null,
  scanBlocksRemaining: null,
  scanBlocksPerSec: null,
  scanIsFullScan: false,
  syncStalled: false,
  walletUnresponsive: false,
  recoveryAdvised: false,
} satisfies Partial<SimplewalletState>;

const { updateState, ...state } = createProgramState("simplewallet:state");
export const { init, getState: getSimplewalletState, sendNow: sendStateNow } = state;

let tellStatus: (status: ProcessStatus) => void = () => {};

/** The listener is told of every status, also of one that stays. */
export function onStatusChange(listener: (status: ProcessStatus) => void): void {
  tellStatus = listener;
}

export function setSimplewalletState(patch: Partial<SimplewalletState>): void {
  updateState(patch);
  if (patch.status) tellStatus(patch.status);
}
