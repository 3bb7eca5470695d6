// Watches the open wallet while the wallet program runs.
import type { MoneroState } from "../../../contract/records/monero.js";
import { getConfig } from "../../config/config.js";
import type { Program } from "../running-program.js";
import { NO_LIVE_SCAN, setMoneroState } from "../state.js";
import { getPendingFullScan } from "./full-scan.js";
import { isWalletOpen, noteWalletClosed, onWalletChange } from "./wallet-open.js";
import { createWalletWatch, type WalletWatch } from "./wallet-watch.js";

const SYNC_POLL_MS = 3_000;

let watch: WalletWatch | null = null;
let timer: NodeJS.Timeout | undefined;
/** A scan that was left when its wallet was closed. It goes on when the wallet opens again. */
let leftScan = { walletFile: "", furthest: 0 };

/** For a program that has just become ready. It holds no wallet yet. */
export function startSyncMonitor(program: Program): void {
  stopSyncMonitor();
  // It may be another node than before.
  setMoneroState({ daemonHeight: null, ...beforeFirstAnswer() });
  onWalletChange(() => {
    endWatch();
    setMoneroState(beforeFirstAnswer());
    if (!isWalletOpen()) return;
    watch = createWalletWatch(
      program,
      leftScan.walletFile === getConfig().monero.lastWalletPath ? leftScan.furthest : 0,
    );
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
  if (!watch) return;
  leftScan = {
    walletFile: getConfig().monero.lastWalletPath,
    furthest: watch.getFurthest(),
  };
  watch.end();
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
