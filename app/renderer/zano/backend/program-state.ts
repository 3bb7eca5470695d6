// The page's copy of what the wallet program does. Each change of it is pushed, so nobody has to ask.
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { isFullScan } from "../../lib/sync/describe-sync.js";

let last: SimplewalletState | undefined;
let runs = 0;
/** The wallet was opened for the first time, and reads the chain from its beginning. */
let beganEmpty = false;

export function noteProgramState(record: SimplewalletState): void {
  const { status, walletHeight, isScanning, scanConfident } = record;
  if (status === "starting" && last?.status !== "starting") runs += 1;
  if (walletHeight === 0) beganEmpty = true;
  else if (walletHeight === null || !isScanning || scanConfident === false) beganEmpty = false;
  last = record;
}

/** Fails only before the first report. */
export async function readProgramState(): Promise<SimplewalletState> {
  return last ?? zano.simplewalletState();
}

/**
 * Nobody knows yet what the wallet holds: its first scan isn't over, or the program has not told how far it
 * has come. What it answers until then is nothing, or a part.
 */
export function isWalletUnread(): boolean {
  return last !== undefined && (last.walletHeight === null || beganEmpty || isFullScan(last));
}

/** The wallet program can't reach its node. */
export const isNodeSilent = (): boolean => last?.daemonLinkDown === true;

/** Answers whether the program still is the one that runs now. */
export function currentRun(): () => boolean {
  const own = runs;
  return () => own === runs;
}
