// The one record that says what the managed wallet program is doing. Every change goes through
// `setSimplewalletState` and reaches the window.
import type { SimplewalletState } from "../../../bridge/records/zano.js";
import type { ProcessStatus } from "../../../bridge/records/wallet-program.js";
import type { DesktopWindow } from "../../../shell/index.js";

const BROADCAST_THROTTLE_MS = 200;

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

let record: Readonly<SimplewalletState> = { status: "stopped" };
let window: DesktopWindow | null = null;
let tellStatus: (status: ProcessStatus) => void = () => {};
let pendingSend: NodeJS.Timeout | null = null;

/** Keeps the window that is told of every change. */
export function init(target: DesktopWindow): void {
  window = target;
}

/** As it is now: a later change makes a new record. */
export function getSimplewalletState(): SimplewalletState {
  return record;
}

export function sendStateNow(): void {
  if (pendingSend) clearTimeout(pendingSend);
  pendingSend = null;
  if (!window || window.isDestroyed()) return;
  try {
    window.send("simplewallet:state", record);
  } catch (error) {
    console.warn("[sw] send simplewallet:state failed:", (error as Error).message);
  }
}

/** The listener is told of every status, also of one that stays. */
export function onStatusChange(listener: (status: ProcessStatus) => void): void {
  tellStatus = listener;
}

/** A changed status is sent at once; other changes together, since a scan prints many lines a second. */
export function setSimplewalletState(patch: Partial<SimplewalletState>): void {
  const { status } = record;
  record = { ...record, ...patch };
  if (record.status !== status) sendStateNow();
  else pendingSend ??= setTimeout(sendStateNow, BROADCAST_THROTTLE_MS).unref();
  if (patch.status) tellStatus(patch.status);
}
