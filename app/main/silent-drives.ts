// A call to a network drive that has lost its server blocks for minutes. In the main process that would freeze the
// whole application, so a separate thread tries each folder first. Asynchronous calls wouldn't help: while four of them
// hang, all others wait, and so does every DNS request.
import { existsSync } from "node:fs";
import path from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { Worker } from "node:worker_threads";
import { desktop } from "../shell/index.js";

const LOOK_LIMIT_MS = 300;
/** The thread only has to start, whatever the drives do. */
const START_LIMIT_MS = 5_000;
/**
 * Each silent folder keeps one busy, and many users give each wallet its own folder. When all are busy, every folder
 * outside the application's own counts as silent, even on a sound drive.
 */
const MAX_LOOKERS = 16;
/** A drive that was asleep needs some seconds. */
const WAKE_LIMIT_MS = 20_000;
const LOOK_AGAIN_MS = 250;

/** Opens the file, because the system may know everything else about it from earlier. */
const LOOK = `
const { closeSync, openSync, opendirSync } = require("node:fs");
const { dirname } = require("node:path");
const { parentPort, workerData: looks } = require("node:worker_threads");
const done = () => {
  Atomics.add(looks, 0, 1);
  Atomics.notify(looks, 0);
};
parentPort.on("message", (file) => {
  try {
    closeSync(openSync(file, "r"));
  } catch {
    try {
      opendirSync(dirname(file)).closeSync();
    } catch {}
  }
  done();
});
done();
`;

interface Looker {
  thread: Worker;
  /** The folder that it has looked at last. */
  folder: string;
  begun: number;
  /** Its only number counts the looks that are over. */
  ended: Int32Array;
}

const lookers: Looker[] = [];
const blockades = [() => lookers.some(isWaiting)];

/** Whether reading the file would block the process. Returns at once while the last look at its folder still hangs. */
export function isSilent(file: string): boolean {
  const folder = path.dirname(path.resolve(file));
  if (isOwn(folder)) return false;
  if (lookers.some((looker) => looker.folder === folder && isWaiting(looker))) return true;
  const looker = lookers.find((other) => !isWaiting(other)) ?? startLooker();
  if (!looker) return true;
  looker.folder = folder;
  looker.begun += 1;
  looker.thread.postMessage(path.resolve(file));
  return !hasEnded(looker, LOOK_LIMIT_MS);
}

/** False also for a file on a silent drive. */
export const isThere = (file: string): boolean => !isSilent(file) && existsSync(file);

/** True also for a file on a silent drive. */
export const mayExist = (file: string): boolean => isSilent(file) || existsSync(file);

/** Throws with the message for the user. */
export function refuseSilent(file: string): void {
  if (isSilent(file)) throw silenceOf(file);
}

/**
 * Gives a drive the time to wake up, and to finish what `isBusy` tells of. Await it before a wallet is opened or pays.
 * Throws like `refuseSilent`, but not once it is cancelled.
 */
export async function waitForDrive(
  file: string,
  { isBusy, isCancelled }: { isBusy?: () => boolean; isCancelled?: () => boolean } = {},
): Promise<void> {
  const end = performance.now() + WAKE_LIMIT_MS;
  while (!isCancelled?.() && (isSilent(file) || isBusy?.())) {
    if (performance.now() >= end) throw silenceOf(file);
    await sleep(LOOK_AGAIN_MS);
  }
}

function silenceOf(file: string): Error {
  const text = `The drive with “${path.basename(file)}” isn't answering. Check its connection, then try again.`;
  return Object.assign(new Error(text), { code: "ETIMEDOUT" });
}

/** Nothing works without the application's own folders. */
function isOwn(folder: string): boolean {
  const own = [desktop.getFolder("userData"), desktop.getFolder("appData")];
  return own.some((parent) => folder === parent || folder.startsWith(parent + path.sep));
}

const isWaiting = ({ begun, ended }: Looker) => Atomics.load(ended, 0) < begun;

function hasEnded(looker: Looker, limitMs: number): boolean {
  const { begun, ended } = looker;
  Atomics.wait(ended, 0, begun - 1, limitMs);
  return !isWaiting(looker);
}

function startLooker(): Looker | undefined {
  if (lookers.length === MAX_LOOKERS) return undefined;
  const ended = new Int32Array(new SharedArrayBuffer(4));
  const thread = new Worker(LOOK, { eval: true, execArgv: [], workerData: ended });
  thread.unref();
  const looker = { thread, folder: "", begun: 1, ended };
  lookers.push(looker);
  return hasEnded(looker, START_LIMIT_MS) ? looker : undefined;
}

/** Lets the application end although a call to a drive may still hang. */
export const endDespite = (isBlocked: () => boolean) => void blockades.push(isBlocked);

/** Node would wait for its threads before it ends. */
function endAtOnce(): void {
  if (blockades.some((isBlocked) => isBlocked())) process.kill(process.pid, "SIGKILL");
}

for (const event of ["before-quit", "quit"] as const) {
  desktop.on(event, () => {
    // Behind all others that listen for the end, such as the next start of the application.
    process.off("exit", endAtOnce);
    process.on("exit", endAtOnce);
  });
}
