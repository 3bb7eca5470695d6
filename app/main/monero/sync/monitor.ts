// Watches the open wallet while the wallet program runs.
import type { MoneroState } from "../../../contract/records/monero.js";
import { getConfig } from "../../config/config.js";
import { createFileWatch } from "../open-files.js";
import { getLiveProgram, type Program } from "../running-program.js";
import { getMoneroState, NO_LIVE_SCAN, setMoneroState } from "../state.js";
import { getPendingFullScan } from "./full-scan.js";
import { isWalletOpen, noteWalletClosed, onWalletChange } from "./wallet-open.js";
import { createWalletWatch, type WalletWatch } from "./wallet-watch.js";

const SYNC_POLL_MS = 3_000;

let watch: WalletWatch | null = null;
let timer: NodeJS.Timeout | undefined;
/** The scan that was interrupted when its wallet was closed. It continues when the wallet is opened again. */
let leftScan = { walletFile: "", furthest: 0 };

/** Call this for a program that has just become ready. It has no wallet open yet. */
export function startSyncMonitor(program: Program): void {
  stopSyncMonitor();
  // The node may be another one than before.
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
  const findFileFault = createFileWatch(program);
  timer = setInterval(() => {
    void watch?.tick();
    const fileFault = findFileFault();
    if (fileFault !== getMoneroState().fileFault) setMoneroState({ fileFault });
  }, SYNC_POLL_MS).unref();
}

/** Called when the program is asked to stop, and when it has ended. */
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

/** What was known about the previous wallet doesn't apply to this one. */
function beforeFirstAnswer(): Partial<MoneroState> {
  const scan = getPendingFullScan();
  const isScanning = scan !== null;
  const refusedBy = scan?.refusedByVersion;
  return {
    ...NO_LIVE_SCAN,
    fileFault: null,
    lastAnswerAt: null,
    lastHeightProgressAt: null,
    isScanning,
    scanIsFullScan: isScanning,
    scanPct: null,
    ...(isScanning && { scanConfident: true }),
    mayNeedNewerProgram: refusedBy !== undefined && refusedBy === getLiveProgram()?.version,
  };
}
