// The page's copy of the wallet program's state. Every change is pushed, so there is no need to ask for it.
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { isWorkUnattended } from "../../lib/page/unattended-work.js";
import { isFullScan } from "../../lib/sync/describe-sync.js";
import { state } from "../state.js";

let last: SimplewalletState | undefined;
let runs = 0;
/** The wallet is open for the first time, and reads the chain from the beginning. */
let beganEmpty = false;

export function noteProgramState(record: SimplewalletState): void {
  const { status, walletHeight, isScanning, scanConfident } = record;
  const wasUnread = isWalletUnread();
  if (status === "starting" && last?.status !== "starting") runs += 1;
  if (walletHeight === 0) beganEmpty = true;
  else if (walletHeight === null || !isScanning || scanConfident === false) beganEmpty = false;
  last = record;
  if (wasUnread && !isWalletUnread()) runs += 1;
}

/** Can only throw before the first report. */
export async function readProgramState(): Promise<SimplewalletState> {
  return last ?? zano.simplewalletState();
}

/**
 * Whether the wallet's contents aren't known yet: its first scan isn't over, or the program hasn't reported
 * its height. Until then, the program returns nothing or only a part.
 */
export function isWalletUnread(): boolean {
  return last !== undefined && (last.walletHeight === null || beganEmpty || isFullScan(last));
}

/**
 * Whether the program should make way for a new one as soon as it isn't needed. A payment that was asked for in the
 * browser doesn't show here.
 */
export function isRestartDue(config: Pick<WindowConfiguration, "companionEnabled">): boolean {
  const isNeeded =
    state.sendInProgress || isWorkUnattended() || config.companionEnabled || isFileGone();
  return last?.isRestartDue === true && !isNeeded;
}

/** The wallet's file was deleted or renamed, so another program couldn't open it. */
export const isFileGone = (): boolean => last?.fileFault === "gone";

/** False while it isn't known. */
export const isViewOnly = (): boolean => last?.isViewOnly === true;

/** The wallet program can't reach its node. */
export const isNodeSilent = (): boolean => last?.daemonLinkDown === true;

/** The node is still reading the chain itself, so the wallet may lack the newest blocks. */
export const isNodeSyncing = (): boolean => last?.isNodeSyncing === true;

/**
 * Returns a function that tells whether the program is still in the same run as now. A scan of the whole chain ends a
 * run, too: it makes the program forget the wallet's list of assets.
 */
export function currentRun(): () => boolean {
  const own = runs;
  return () => own === runs;
}
