// Watches the open wallet while the wallet program runs.
import type { MoneroState } from "../../../bridge/records/monero.js";
import type { Program } from "../program/program.js";
import { NO_LIVE_SCAN, setMoneroState } from "../state.js";
import { getPendingFullScan } from "./full-scan.js";
import { isWalletOpen, noteWalletClosed, onWalletChange } from "./wallet-open.js";
import { createWalletWatch, type WalletWatch } from "./wallet-watch.js";

const SYNC_POLL_MS = 3_000;

let watch: WalletWatch | null = null;
let timer: NodeJS.Timeout | undefined;

/** For a program that has just become ready. It holds no wallet yet. */
export function startSyncMonitor(program: Program): void {
  stopSyncMonitor();
  // It may be another node than before.
  setMoneroState({ daemonHeight: null, ...beforeFirstAnswer() });
  onWalletChange(() => {
    endWatch();
    setMoneroState(beforeFirstAnswer());
    if (!isWalletOpen()) return;
    watch = createWalletWatch(program);
    void watch.tick();
  });
  timer = setInterval(() => void watch?.tick(), SYNC_POLL_MS).unref();
}

/** When the program is asked to stop, and when it has ended. */
export function stopSyncMonitor(): void {
  clearInterval(timer);
  endWatch();
  onWalletChange(() => {});
  noteWalletClosed();
}

export const getWatch = () => watch;

function endWatch(): void {
  watch?.end();
  watch = null;
}

/** What was known of the wallet before doesn't hold for this one. */
function beforeFirstAnswer(): Partial<MoneroState> {
  const isScanning = getPendingFullScan() !== null;
  return {
    ...NO_LIVE_SCAN,
    lastAnswerAt: null,
    lastHeightProgressAt: null,
    isScanning,
    scanIsFullScan: isScanning,
    scanPct: null,
    ...(isScanning && { scanConfident: true }),
  };
}
