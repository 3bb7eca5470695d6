// What the two managed wallet programs need of the platform's child processes.
import type { ChildProcess } from "node:child_process";
import path from "node:path";

const KILL_WAIT_MS = 1_000;

/** A child is gone when it has an exit code or a signal, or when it never came to be. */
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
 * Ends the child with a signal that lets it save, and kills it when it is still there after the time.
 * Answers whether it has ended.
 */
export async function endChild(
  child: ChildProcess,
  { graceMs, tag }: { graceMs: number; /** Of the log's lines. */ tag: string },
): Promise<boolean> {
  sendSignal(child, "SIGTERM", tag);
  if (await waitForExit(child, graceMs)) return true;
  console.warn(`[${tag}] no exit after ${graceMs}ms — escalating to SIGKILL`);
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

/** A child's last words may still be in its pipes when it has ended. */
export async function waitForLastWords(child: ChildProcess, timeoutMs = 1000): Promise<void> {
  const isOpen = [child.stdout, child.stderr].some((stream) => stream && !stream.closed);
  if (isOpen) await waitForEvent(child, "close", timeoutMs);
}

/** The programs bring libraries of their own, which lie beside them. */
export function environmentFor(program: string): NodeJS.ProcessEnv {
  const { PATH = "" } = process.env;
  return { ...process.env, PATH: `${path.dirname(program)}${path.delimiter}${PATH}` };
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
