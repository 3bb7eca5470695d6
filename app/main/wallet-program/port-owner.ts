// Who listens on a port of this machine, and how a wallet program that was left there is ended.
import { execFile } from "node:child_process";
import { readdirSync, readFileSync, readlinkSync } from "node:fs";
import path from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";

const TOOL_TIMEOUT_MS = 3_000;
/** The program may be saving its wallet, and one in the middle of a scan needs this long to begin. */
const EXIT_GRACE_MS = 30_000;
const POLL_MS = 100;

interface PortOwner {
  pid: number;
  /** The file name of its executable. */
  program: string;
}

const LISTENING = "0A";

const finders: Partial<Record<NodeJS.Platform, typeof findOnMac>> = {
  darwin: findOnMac,
  win32: findOnWindows,
};

/** False when there is no such process any more. */
const signal = (pid: number, name: NodeJS.Signals | 0) =>
  attempt(() => process.kill(pid, name)) ?? false;

/** The sockets that listen on the port, by their inodes, from a table of `/proc/net`. */
export function listeningInodes(table: string, port: number): string[] {
  const rows = table.split("\n").map((line) => line.trim().split(/\s+/));
  return rows
    .filter(([, local, , state]) => {
      return state === LISTENING && parseInt(local!.split(":")[1]!, 16) === port;
    })
    .map((row) => row[9]!);
}

/** From the output of `netstat`, whose words for the states depend on the language of the system. */
export function listeningPids(table: string, port: number): string[] {
  const rows = table.split("\n").map((line) => line.trim().split(/\s+/));
  const isListener = ([protocol, local, remote]: string[]) =>
    protocol === "TCP" && local!.endsWith(`:${port}`) && remote!.endsWith(":0");
  return [...new Set(rows.filter(isListener).map((row) => row.at(-1)!))];
}

/**
 * Ends the wallet program that holds a port, such as one left by an application that crashed. Fails
 * when anything else holds it: that may be somebody's database.
 */
export async function releasePort(
  port: number,
  program: string,
  { graceMs = EXIT_GRACE_MS } = {},
): Promise<void> {
  const owners = await findPortOwners(port);
  const other = owners.find((owner) => owner.program !== program);
  if (other || !owners.length) {
    const holder = other?.program || "another program";
    throw new Error(
      `Port ${port} is in use by ${holder}. Close it, or choose another RPC port in Settings.`,
    );
  }
  await Promise.all(owners.map(({ pid }) => endProcess(pid, graceMs)));
}

async function findPortOwners(port: number): Promise<PortOwner[]> {
  const find = finders[process.platform] ?? findOnLinux;
  try {
    return await find(port);
  } catch (error) {
    console.warn(`[port-owner] port ${port}:`, (error as Error).message);
    return [];
  }
}

function findOnLinux(port: number): PortOwner[] {
  const tables = ["tcp", "tcp6"].map((name) =>
    attempt(() => readFileSync(`/proc/net/${name}`, "utf8")),
  );
  const inodes = tables.flatMap((table) => listeningInodes(table ?? "", port));
  const sockets = inodes.map((inode) => `socket:[${inode}]`);
  const ownsSocket = (pid: string) =>
    attempt(() => readdirSync(`/proc/${pid}/fd`))?.some((fd) =>
      sockets.includes(attempt(() => readlinkSync(`/proc/${pid}/fd/${fd}`)) ?? ""),
    );
  return readdirSync("/proc")
    .filter((name) => /^\d+$/.test(name) && ownsSocket(name))
    .map((pid) => {
      const executable = attempt(() => readlinkSync(`/proc/${pid}/exe`)) ?? "";
      // An update has replaced the file while the program ran.
      return { pid: Number(pid), program: path.basename(executable.replace(/ \(deleted\)$/, "")) };
    });
}

/** Answers nothing where the work fails: processes end, and those of others can't be looked into. */
function attempt<T>(work: () => T): T | undefined {
  try {
    return work();
  } catch {
    return undefined;
  }
}

async function endProcess(pid: number, graceMs: number): Promise<void> {
  signal(pid, "SIGTERM");
  for (const deadline = performance.now() + graceMs; performance.now() < deadline;) {
    if (!signal(pid, 0)) return;
    await sleep(POLL_MS);
  }
  signal(pid, "SIGKILL");
  await sleep(POLL_MS);
}

async function findOnMac(port: number): Promise<PortOwner[]> {
  const pids = await run("lsof", "-nP", "-t", `-iTCP:${port}`, "-sTCP:LISTEN");
  const describe = async (pid: string) => {
    const executable = await run("ps", "-o", "comm=", "-p", pid);
    return { pid: Number(pid), program: path.basename(executable.trim()) };
  };
  return Promise.all(pids.split("\n").filter(Boolean).map(describe));
}

async function run(tool: string, ...args: string[]): Promise<string> {
  const options = { timeout: TOOL_TIMEOUT_MS, windowsHide: true };
  return (await promisify(execFile)(tool, args, options)).stdout;
}

async function findOnWindows(port: number): Promise<PortOwner[]> {
  const describe = async (pid: string) => {
    const row = await run("tasklist", "/FI", `PID eq ${pid}`, "/FO", "CSV", "/NH");
    return { pid: Number(pid), program: /^"([^"]+)"/.exec(row.trim())?.[1] ?? "" };
  };
  return Promise.all(listeningPids(await run("netstat", "-ano"), port).map(describe));
}
