// Empties the wallet program's log when nothing needs it any more: it names the amounts, recipients and messages of
// payments, and would outlast even the wallet.
import type { ChildProcess } from "node:child_process";
import { readFileSync, rmSync, truncateSync } from "node:fs";
import { listProcesses } from "../../wallet-program/left-behind.js";
import { getLeftPrograms, getLiveProgram } from "./program.js";
import { walletLogBeside } from "./wallet-log.js";

/** The program's last line when it has saved its wallet and ends. */
const LAST_LINE = /Stored ok\s*$/;

/** The log of a program that has crashed, or couldn't open its wallet, may be needed to find out why. */
export const hasEndedNormally = ({ exitCode, signalCode }: ChildProcess): boolean =>
  // On Windows the signal ends the program itself, after it has saved.
  exitCode === 0 || signalCode === "SIGTERM";

/** Does nothing while any program still writes to the log, even one that an earlier run of the application has left. */
export async function emptyFinishedLog(program: string): Promise<void> {
  const log = walletLogBeside(program);
  const isWindows = process.platform === "win32";
  try {
    if (!isWindows && (await isRunning(program))) return;
    // Another program may have been started meanwhile.
    if (getLiveProgram() || getLeftPrograms().length) return;
    // Windows refuses to delete a file that a program has open, and is slow to list programs.
    if (isWindows) rmSync(log, { force: true });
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

async function isRunning(program: string): Promise<boolean> {
  const processes = await listProcesses(program);
  return processes.some(({ command }) => command.includes(`${program} --`));
}
