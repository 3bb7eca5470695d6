// Allows one running application per user-data folder. It listens on a socket in that folder, and a second
// launch only notifies it, and learns where its windows are.
import { createHash } from "node:crypto";
import { linkSync, mkdirSync, readdirSync, rmSync } from "node:fs";
import net from "node:net";
import path from "node:path";
import { getScreens } from "./screens.js";

const PREFIX = "instance-";
/** A busy application may take this long to say where its windows are. */
const REPLY_LIMIT_MS = 5000;

/** The process that holds the folder. One that is too busy to reply tells nothing about itself. */
export interface Holder {
  processId?: string;
  screens: string[];
}

let held: net.Server | undefined;

/** Returns undefined when this process now holds the folder, or else the one that does, which has been notified. */
export async function takeInstanceLock(
  folder: string,
  onSecondLaunch: () => void,
): Promise<Holder | undefined> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const taken = await (process.platform === "win32" ? holdPipe(folder) : holdSocket(folder));
  const server = taken instanceof net.Server ? taken : undefined;
  server?.on("connection", (socket) => {
    // The other process may have ended already.
    socket.on("error", () => {});
    socket.write([process.pid, ...getScreens()].join("\n"));
    socket.destroySoon();
    onSecondLaunch();
  });
  held = server;
  // Releases the lock before a relaunch, which would otherwise find this process still running.
  process.once("exit", leaveInstanceLock);
  return taken instanceof net.Server ? undefined : taken;
}

/** Releases the folder, so that the next launch can take it. */
export function leaveInstanceLock(): void {
  held?.close();
}

/** A Windows pipe disappears with its process, so it can't be left behind. */
async function holdPipe(folder: string): Promise<net.Server | Holder> {
  const name = createHash("sha256").update(path.resolve(folder).toLowerCase()).digest("hex");
  const address = `\\\\.\\pipe\\${name}`;
  return (await listen(folder, address)) ?? (await tell(folder, address)) ?? { screens: [] };
}

/** Returns undefined when another process already listens there. */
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

/** Socket paths are limited to about 100 characters, so this uses relative ones from inside the folder. */
function inside<T>(folder: string, action: () => T): T {
  const before = process.cwd();
  process.chdir(folder);
  try {
    return action();
  } finally {
    process.chdir(before);
  }
}

/** Returns undefined if no process listens there. The connection itself is the notification. */
function tell(folder: string, address: string): Promise<Holder | undefined> {
  const socket = inside(folder, () => net.connect(address));
  return new Promise((resolve) => {
    let isAnswered = false;
    let reply = "";
    socket.once("connect", () => {
      isAnswered = true;
      socket.setTimeout(REPLY_LIMIT_MS, () => socket.destroy());
    });
    socket.setEncoding("utf8").on("data", (text: string) => (reply += text));
    // `close` follows.
    socket.on("error", () => {});
    socket.once("close", () => {
      const [processId, ...screens] = reply.split("\n");
      resolve(isAnswered ? { processId, screens } : undefined);
    });
  });
}

/**
 * A socket file outlives its process, and removing a dead one could hit the live one that another launch
 * has just put in its place. So every holder takes the next higher number, and only the holder removes
 * lower ones.
 */
async function holdSocket(folder: string): Promise<net.Server | Holder> {
  const draft = `starting-${process.pid}`;
  for (;;) {
    const [newest = 0] = findSockets(folder);
    const holder = newest ? await tell(folder, PREFIX + newest) : undefined;
    if (holder) return holder;
    rmSync(path.join(folder, draft), { force: true });
    const server = await listen(folder, draft);
    const own = newest + 1;
    if (claim(folder, draft, PREFIX + own)) {
      const [highest, ...older] = findSockets(folder);
      if (highest === own) {
        for (const number of older) rmSync(path.join(folder, PREFIX + number), { force: true });
        return server!;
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

/** Gives a listening socket its final name. Returns false when another launch was faster. */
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
