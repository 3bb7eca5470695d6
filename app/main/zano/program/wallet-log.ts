// The wallet program's own log. It names the amounts, recipients and messages of payments, so only the owner may read it,
// and it is emptied when nothing needs it any more: it would outlast even the wallet.
import type { ChildProcess } from "node:child_process";
import {
  chmodSync,
  closeSync,
  openSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
} from "node:fs";
import path from "node:path";
import { listProcesses } from "../../wallet-program/left-behind.js";

const MAX_LOG_BYTES = 5 * 1024 * 1024;
const OWNER_ONLY = 0o600;
/** The program's last line when it has saved its wallet and ends. */
const LAST_LINE = /Stored ok\s*$/;

export function walletLogBeside(program: string): string {
  return path.join(path.dirname(program), "simplewallet.log");
}

/** Creates the log if the program hasn't yet. */
export function prepareWalletLog(program: string): void {
  const log = walletLogBeside(program);
  try {
    closeSync(openSync(log, "a", OWNER_ONLY));
    chmodSync(log, OWNER_ONLY);
  } catch (error) {
    console.warn("[sw] wallet log:", (error as Error).message);
  }
  limitWalletLog(program);
}

/**
 * The program never starts a new log by itself, and an open wallet writes tens of megabytes a day. It keeps the file
 * open, so only emptying it in place frees space.
 */
export function limitWalletLog(program: string): void {
  const log = walletLogBeside(program);
  try {
    if (statSync(log).size > MAX_LOG_BYTES) truncateSync(log);
  } catch {
    // A log that can't be emptied only takes up space.
  }
}

/** Returns a function that reads what was logged since. */
export function followWalletLog(program: string): () => string {
  const log = walletLogBeside(program);
  const before = statSync(log, { throwIfNoEntry: false })?.size ?? 0;
  return () => {
    try {
      const content = readFileSync(log);
      return content.toString("utf8", content.length < before ? 0 : before);
    } catch {
      return "";
    }
  };
}

/** The log of a program that has crashed, or couldn't open its wallet, may be needed to find out why. */
export const hasEndedNormally = ({ exitCode, signalCode }: ChildProcess): boolean =>
  // On Windows the signal ends the program itself, after it has saved.
  exitCode === 0 || signalCode === "SIGTERM";

/** Does nothing while any program still writes to the log, even one that an earlier run of the application has left. */
export async function emptyFinishedLog(program: string): Promise<void> {
  const log = walletLogBeside(program);
  try {
    if (await isRunning(program)) return;
    // Windows refuses to delete a file that a program has open.
    if (process.platform === "win32") rmSync(log, { force: true });
    else truncateSync(log);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    if (code !== "ENOENT") console.warn("[sw] the wallet log can't be emptied yet:", message);
  }
}

/** Call it at the application's start, for a program that has ended normally after the application had. */
export async function emptyLeftLog(program: string): Promise<void> {
  try {
    if (!LAST_LINE.test(readFileSync(walletLogBeside(program), "utf8").slice(-100))) return;
  } catch {
    return;
  }
  await emptyFinishedLog(program);
}

/** Windows is slow to list programs, and refuses the deletion anyway. */
async function isRunning(program: string): Promise<boolean> {
  if (process.platform === "win32") return false;
  const processes = await listProcesses(program);
  return processes.some(({ command }) => command.includes(`${program} --`));
}
