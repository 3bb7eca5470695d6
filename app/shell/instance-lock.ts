// One application a user-data folder. Its holder listens on a socket in that folder, and a second launch
// only tells it.
import { createHash } from "node:crypto";
import { linkSync, mkdirSync, readdirSync, rmSync } from "node:fs";
import net from "node:net";
import path from "node:path";
import { isAnswered } from "./is-answered.js";

const PREFIX = "instance-";

let held: net.Server | undefined;

/** False when another process holds the folder; it has then been told. */
export async function takeInstanceLock(
  folder: string,
  onSecondLaunch: () => void,
): Promise<boolean> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const server = await (process.platform === "win32" ? holdPipe(folder) : holdSocket(folder));
  server?.on("connection", (socket) => {
    socket.destroy();
    onSecondLaunch();
  });
  held = server;
  // Before a relaunch, which would otherwise find this process still here.
  process.once("exit", leaveInstanceLock);
  return server !== undefined;
}

/** The next launch then holds the folder. */
export function leaveInstanceLock(): void {
  held?.close();
}

/** A pipe of Windows ends with its process. */
async function holdPipe(folder: string): Promise<net.Server | undefined> {
  const name = createHash("sha256").update(path.resolve(folder).toLowerCase()).digest("hex");
  const address = `\\\\.\\pipe\\${name}`;
  const server = await listen(folder, address);
  if (!server) await tell(folder, address);
  return server;
}

/** Answers none when another process listens there. */
function listen(folder: string, address: string): Promise<net.Server | undefined> {
  return new Promise((resolve, reject) => {
    const server = net.createServer().unref();
    server.once("listening", () => resolve(server));
    server.once("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") resolve(undefined);
      else reject(error);
    });
    inside(folder, () => server.listen(address));
  });
}

/** Socket addresses hold about 100 characters, so a socket is named from inside its folder. */
function inside<T>(folder: string, action: () => T): T {
  const before = process.cwd();
  process.chdir(folder);
  try {
    return action();
  } finally {
    process.chdir(before);
  }
}

/** Whether somebody listens there. The connection alone is the message. */
function tell(folder: string, address: string): Promise<boolean> {
  return isAnswered(inside(folder, () => net.connect(address)));
}

/**
 * A socket file outlives its process, and removing a dead one could hit the live one that another launch
 * has just put in its place. So every holder takes the number after the last, and only it removes lower
 * ones.
 */
async function holdSocket(folder: string): Promise<net.Server | undefined> {
  const draft = `starting-${process.pid}`;
  for (;;) {
    const [newest = 0] = findSockets(folder);
    if (newest && (await tell(folder, PREFIX + newest))) return undefined;
    rmSync(path.join(folder, draft), { force: true });
    const server = await listen(folder, draft);
    const own = newest + 1;
    if (claim(folder, draft, PREFIX + own)) {
      const [highest, ...older] = findSockets(folder);
      if (highest === own) {
        for (const number of older) rmSync(path.join(folder, PREFIX + number), { force: true });
        return server;
      }
    }
    server?.close();
  }
}

/** The numbers of the folder's sockets, the newest first. */
function findSockets(folder: string): number[] {
  return readdirSync(folder)
    .filter((name) => name.startsWith(PREFIX))
    .map((name) => Number(name.slice(PREFIX.length)))
    .sort((a, b) => b - a);
}

/** Gives a listening socket its place, unless another launch was faster. */
function claim(folder: string, from: string, to: string): boolean {
  try {
    linkSync(path.join(folder, from), path.join(folder, to));
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "EEXIST") return false;
    throw error;
  } finally {
    rmSync(path.join(folder, from));
  }
}
