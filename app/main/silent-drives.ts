// A call to a network drive that has lost its server blocks for minutes. In the main process that would freeze the
// whole application, so a separate thread tries each folder first. Asynchronous calls wouldn't help: while four of them
// hang, all others wait, and so does every DNS request.
import { existsSync } from "node:fs";
import path from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { Worker } from "node:worker_threads";
import { desktop } from "../shell/index.js";

const LOOK_LIMIT_MS = 300;
/** A slow drive gets this many times as long as its last look took, so that its wallets still open. */
const PATIENCE = 3;
const MAX_PATIENCE_MS = 10_000;
/** How many times its patience a slow drive is left alone by regular checks. */
const REST = 30;
/** The thread only has to start, whatever the drives do. */
const START_LIMIT_MS = 5_000;
/**
 * Each silent folder keeps one busy, and many users give each wallet its own folder. When all are busy, every folder
 * outside the application's own counts as silent, even on a sound drive.
 */
const MAX_THREADS = 16;
/** A drive that was asleep needs some seconds. */
const WAKE_LIMIT_MS = 20_000;
const LOOK_AGAIN_MS = 250;

/**
 * Opens the file, because the system may know everything else about it from earlier. A failure may also be slow, but
 * that is no reason to wait for the next one.
 */
const LOOK = `
const { closeSync, openSync, opendirSync } = require("node:fs");
const { dirname } = require("node:path");
const { parentPort, workerData } = require("node:worker_threads");
const end = (tookMs, ms) => {
  Atomics.store(tookMs, 0, Math.max(1, ms));
  Atomics.notify(tookMs, 0);
};
parentPort.on("message", ({ file, tookMs }) => {
  const start = performance.now();
  try {
    try {
      closeSync(openSync(file, "r"));
    } catch {
      opendirSync(dirname(file)).closeSync();
    }
    end(tookMs, performance.now() - start);
  } catch {
    end(tookMs, 0);
  }
});
end(workerData, 0);
`;

interface Look {
  begunAt: number;
  /** Its only number is 0 until the look is over. Each look has its own, so that the end of another wakes nothing. */
  tookMs: Int32Array;
}

/** The last look at each folder. */
const looks = new Map<string, Look>();
const threads: { worker: Worker; look: Look }[] = [];
const blockades = [() => threads.some(({ look }) => isHanging(look))];

/** Whether reading the file would block the process. Returns at once while the last look at its folder still hangs. */
export function isSilent(file: string): boolean {
  const folder = path.dirname(path.resolve(file));
  if (isOwn(folder)) return false;
  const last = looks.get(folder);
  if (last && isHanging(last)) return true;
  // Each call would otherwise take twice as long.
  if (last && isSlowSince(last)) return false;
  const thread = threads.find(({ look }) => !isHanging(look)) ?? startThread();
  if (!thread) return true;
  const look = createLook();
  looks.set(folder, look);
  thread.look = look;
  thread.worker.postMessage({ file: path.resolve(file), tookMs: look.tookMs });
  return !hasEnded(look, last ? patienceAfter(last) : LOOK_LIMIT_MS);
}

/**
 * Whether a regular check should leave the file's drive alone for now: each call to a slow one holds up the whole
 * application.
 */
export function isSpared(file: string): boolean {
  const last = looks.get(path.dirname(path.resolve(file)));
  return last !== undefined && isSlowSince(last, REST);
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

/** More than `LOOK_LIMIT_MS` only on a slow drive. */
const patienceAfter = ({ tookMs }: Look) =>
  Math.min(Math.max(LOOK_LIMIT_MS, PATIENCE * tookMs[0]!), MAX_PATIENCE_MS);

/** Whether the look has found a slow drive, and is at most this many times its patience old. */
function isSlowSince(look: Look, times = 1): boolean {
  const patienceMs = patienceAfter(look);
  return patienceMs > LOOK_LIMIT_MS && performance.now() < look.begunAt + times * patienceMs;
}

const createLook = (): Look => ({
  begunAt: performance.now(),
  tookMs: new Int32Array(new SharedArrayBuffer(4)),
});

const isHanging = ({ tookMs }: Look) => Atomics.load(tookMs, 0) === 0;

const hasEnded = ({ tookMs }: Look, limitMs: number) =>
  Atomics.wait(tookMs, 0, 0, limitMs) !== "timed-out";

function startThread() {
  if (threads.length === MAX_THREADS) return undefined;
  const look = createLook();
  const worker = new Worker(LOOK, { eval: true, execArgv: [], workerData: look.tookMs });
  worker.unref();
  const thread = { worker, look };
  threads.push(thread);
  return hasEnded(look, START_LIMIT_MS) ? thread : undefined;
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
