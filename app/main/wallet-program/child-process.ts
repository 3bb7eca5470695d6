// Helpers for the child processes of the two managed wallet programs.
import type { ChildProcess } from "node:child_process";
import { accessSync, constants } from "node:fs";
import path from "node:path";

const KILL_WAIT_MS = 1_000;

/**
 * Whether a program that saves when it ends is started detached. Ctrl+C in a terminal, and closing the terminal, then
 * only reach the application, which stops the program in order. On Windows a detached program would outlive it.
 */
export const IS_DETACHED = process.platform !== "win32";

/** False when the child has ended, by itself or through a signal, or could never be started. */
export function isAlive(child: ChildProcess | null | undefined): child is ChildProcess {
  return child?.pid !== undefined && child.exitCode === null && child.signalCode === null;
}

/** True when the child has ended, or ends within the time. */
export async function waitForExit(
  child: ChildProcess | null | undefined,
  timeoutMs: number,
): Promise<boolean> {
  return !isAlive(child) || waitForEvent(child, "exit", timeoutMs);
}

/**
 * Ends the child with a signal that lets it save, and kills it if it is still running after `graceMs`. Each time
 * the wait is over, `needsMoreMs` may extend it. Returns whether the child has ended.
 */
export async function endChild(
  child: ChildProcess,
  {
    graceMs,
    needsMoreMs = async () => 0,
    tag,
  }: {
    graceMs: number;
    needsMoreMs?: (waitedMs: number) => Promise<number>;
    /** Stands before its lines in the log. */
    tag: string;
  },
): Promise<boolean> {
  sendSignal(child, "SIGTERM", tag);
  let waitedMs = 0;
  let waitMs = graceMs;
  do {
    if (await waitForExit(child, waitMs)) return true;
    waitedMs += waitMs;
    waitMs = await needsMoreMs(waitedMs);
  } while (waitMs > 0);
  console.warn(`[${tag}] no exit after ${waitedMs}ms — escalating to SIGKILL`);
  sendSignal(child, "SIGKILL", tag);
  return waitForExit(child, KILL_WAIT_MS);
}

/** A signal that can't be sent is only logged. */
export function sendSignal(child: ChildProcess, signal: NodeJS.Signals, tag: string): void {
  try {
    child.kill(signal);
  } catch (error) {
    console.warn(`[${tag}] kill failed:`, (error as Error).message);
  }
}

/** A child's last output may still be in its pipes when it has ended. */
export async function waitForLastWords(child: ChildProcess, timeoutMs = 1000): Promise<void> {
  const isOpen = [child.stdout, child.stderr].some((stream) => stream && !stream.closed);
  if (isOpen) await waitForEvent(child, "close", timeoutMs);
}

/**
 * Builds the command for a program that may outlive the application. One that has to save first must not be
 * killed by its next line of output because nothing reads it any more. On Linux the program gets a signal the
 * moment the application ends, however it ends; elsewhere the next start finds it.
 */
export function commandThatOutlives(
  program: string,
  args: string[],
  { saves }: { saves: boolean },
): [command: string, args: string[]] {
  // The system's own error says more than the shell's.
  if (process.platform === "win32" || !isExecutable(program)) return [program, args];
  const atEnd = `setpriv --pdeathsig ${saves ? "TERM" : "KILL"}`;
  const run = `if ${atEnd} true 2>/dev/null; then exec ${atEnd} "$0" "$@"; fi; exec "$0" "$@"`;
  return ["/bin/sh", ["-c", saves ? `trap "" PIPE; ${run}` : run, program, ...args]];
}

function isExecutable(program: string): boolean {
  try {
    accessSync(program, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The programs come with their own libraries, in the same folder. */
export function environmentFor(program: string): NodeJS.ProcessEnv {
  const { PATH = "" } = process.env;
  return {
    ...process.env,
    PATH: `${path.dirname(program)}${path.delimiter}${PATH}`,
    // Zano's program can't open a file with special letters in its path without a UTF-8 locale, and doesn't even start
    // if the system lacks the locale that the user has set.
    ...(process.platform === "linux" && { LC_ALL: "C.UTF-8" }),
  };
}

/** Whether the event comes within the time. The wait doesn't keep the application alive. */
function waitForEvent(child: ChildProcess, event: string, timeoutMs: number): Promise<boolean> {
  return new Promise((resolve) => {
    const settle = (happened: boolean) => {
      clearTimeout(timer);
      child.off(event, onEvent);
      resolve(happened);
    };
    const onEvent = () => settle(true);
    const timer = setTimeout(() => settle(false), timeoutMs).unref();
    child.once(event, onEvent);
  });
}
