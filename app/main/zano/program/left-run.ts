// A run of the wallet program that the last run of the application has left on a wallet. The program hears
// that it is to end only when its scan is over, which may take hours.
import { statSync } from "node:fs";
import type { LeftRun } from "../../../contract/records/zano.js";
import { getUserDataPaths } from "../../config/config.js";
import { endLeftPrograms } from "../../wallet-program/left-behind.js";
import { createLineReader } from "../../wallet-program/output-tail.js";
import { listKnownWalletAddresses } from "../../wallets/known-wallets.js";
import { normalizeWalletPath } from "../../wallets/wallet-path.js";
import { fetchDaemonHeight } from "./rpc.js";
import { setSimplewalletState } from "./state.js";
import { createLogReader, walletLogBeside, walletNameOf } from "./wallet-log.js";
import { fromProgramPath } from "./wallet-path.js";

/** Most programs have saved before the first report. */
const REPORT_MS = 3_000;
const WALLET_FILE = /--wallet-file=(.*?) --(?:rpc-bind-ip|rpc-bind-port|daemon-address)=/s;
const SCANNED = /\[PULL BLOCKS\] \d+ --> (\d+)|, at height (\d+)/;

let isGivenUp = false;

interface Wallet {
  walletFile: string;
  daemonAddress: string;
}

/** Kills the run that a start waits for, unless it saves already. */
export function endLeftRun(): void {
  isGivenUp = true;
}

/**
 * Two programs on one wallet file undo each other's work, so this settles when none is left on the wallet's, or
 * when cancelled. Returns the process ids of those that go on with other wallets.
 */
export async function waitForLeftRuns(
  wallet: Wallet,
  isCancelled: () => boolean,
): Promise<number[]> {
  isGivenUp = false;
  const program = getUserDataPaths().simplewalletRuntimePath;
  const readScan = createScanReader(walletLogBeside(program), wallet.walletFile);
  let report: NodeJS.Timeout | undefined;
  const showScan = async () => {
    const timer = report;
    const target = await fetchDaemonHeight(wallet.daemonAddress);
    const scan = readScan();
    if (timer === report) setSimplewalletState({ leftRun: scan && { ...scan, target } });
  };
  const onWait = () => {
    // The unlock prompt words it for the user.
    setSimplewalletState({ passwordVerified: false, stdoutTail: "Still saving wallet...\n" });
    report = setInterval(() => void showScan(), REPORT_MS);
  };
  try {
    return await endLeftPrograms(program, {
      firstArgument: "--wallet-file=",
      isAwaited: (command) => mayUse(command, wallet.walletFile),
      onWait,
      isCancelled,
      isGivenUp: () => isGivenUp && readScan() !== null,
    });
  } finally {
    if (report) setSimplewalletState({ stdoutTail: "", leftRun: null });
    clearInterval(report);
    report = undefined;
  }
}

/** A file that can't be found by the path of a command line may be any. */
function mayUse(command: string, walletFile: string): boolean {
  const programPath = WALLET_FILE.exec(command)?.[1];
  if (!programPath) return true;
  const other = fromProgramPath(programPath);
  if (normalizeWalletPath(other) === normalizeWalletPath(walletFile)) return true;
  try {
    const [a, b] = [statSync(other), statSync(walletFile)];
    return a.dev === b.dev && a.ino === b.ino;
  } catch {
    return true;
  }
}

/** Tells how far the log shows the wallet's scan, or null once the wallet is being saved. */
function createScanReader(log: string, walletFile: string): () => Pick<LeftRun, "height"> | null {
  const readLog = createLogReader(log, { withEarlier: true });
  const wholeLines = createLineReader();
  const identity = normalizeWalletPath(walletFile);
  const known = listKnownWalletAddresses().find(
    (wallet) => wallet.chain === "zano" && normalizeWalletPath(wallet.walletFile) === identity,
  );
  const name = known && walletNameOf(known.address);
  let scan: Pick<LeftRun, "height"> | null = { height: null };
  return () => {
    for (const line of wholeLines(readLog()).split("\n")) {
      if (!name || !line.includes(`[W:${name}]`)) continue;
      const [, pulled, found] = SCANNED.exec(line) ?? [];
      if (pulled ?? found) scan = { height: Number(pulled ?? found) };
      else if (line.includes(" Loaded wallet file ")) scan = { height: null };
      else if (line.includes(" Storing to temporary file ")) scan = null;
    }
    return scan;
  };
}
