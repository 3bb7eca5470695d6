// Finds the program that listens on a port of this machine, which may not be the wallet program expected there.
import type { ChildProcess } from "node:child_process";
import { readdirSync, readFileSync, readlinkSync } from "node:fs";
import path from "node:path";
import { runTool } from "../run-tool.js";
import { isAlive } from "./child-process.js";

const TOOL_TIMEOUT_MS = 3_000;

interface PortOwner {
  pid: number;
  /** Finds the file name of its executable. On some systems that takes another tool, and a while. */
  findProgram(): Promise<string>;
}

const LISTENING = "0A";

const finders: Partial<Record<NodeJS.Platform, typeof findOnMac>> = {
  darwin: findOnMac,
  win32: findOnWindows,
};

/** The sockets that listen on the port, by their inodes, from a table of `/proc/net`. */
export function listeningInodes(table: string, port: number): string[] {
  const rows = table.split("\n").map((line) => line.trim().split(/\s+/));
  return rows
    .filter(([, local, , state]) => {
      return state === LISTENING && parseInt(local!.split(":")[1]!, 16) === port;
    })
    .map((row) => row[9]!);
}

/** Reads the output of `netstat`, where the names of the states depend on the system's language. */
export function listeningPids(table: string, port: number): string[] {
  const rows = table.split("\n").map((line) => line.trim().split(/\s+/));
  const isListener = ([protocol, local, remote]: string[]) =>
    protocol === "TCP" && local!.endsWith(`:${port}`) && remote!.endsWith(":0");
  return [...new Set(rows.filter(isListener).map((row) => row.at(-1)!))];
}

/** Whether this very process listens on the port. */
export async function isListeningOn(port: number, pid: number): Promise<boolean> {
  return (await findPortOwners(port, pid)).some((owner) => owner.pid === pid);
}

/** Checked until it is true once: a program that listens goes on until it ends or is told to stop. */
export function createListenerCheck(child: ChildProcess, port: number): () => Promise<boolean> {
  let isProven = false;
  return async () => {
    isProven ||= isAlive(child) && (await isListeningOn(port, child.pid!));
    return isProven && isAlive(child);
  };
}

/** Names the program that holds a port, if the system tells: the processes of other accounts are hidden. */
export async function describePortInUse(port: number): Promise<string> {
  const [owner] = await findPortOwners(port);
  const holder = (await owner?.findProgram().catch(() => "")) || "another program";
  return `Port ${port} is in use by ${holder}. Close it, or choose another RPC port in Settings.`;
}

/** With a `pid`, other processes may be left out, which is faster where each has to be inspected. */
async function findPortOwners(port: number, pid?: number): Promise<PortOwner[]> {
  const find = finders[process.platform] ?? findOnLinux;
  try {
    return await find(port, pid);
  } catch (error) {
    console.warn(`[port-owner] port ${port}:`, (error as Error).message);
    return [];
  }
}

function findOnLinux(port: number, only?: number): PortOwner[] {
  const tables = ["tcp", "tcp6"].map((name) =>
    attempt(() => readFileSync(`/proc/net/${name}`, "utf8")),
  );
  const inodes = tables.flatMap((table) => listeningInodes(table ?? "", port));
  const sockets = inodes.map((inode) => `socket:[${inode}]`);
  const ownsSocket = (pid: string) =>
    attempt(() => readdirSync(`/proc/${pid}/fd`))?.some((fd) =>
      sockets.includes(attempt(() => readlinkSync(`/proc/${pid}/fd/${fd}`)) ?? ""),
    );
  return (only ? [String(only)] : readdirSync("/proc"))
    .filter((name) => /^\d+$/.test(name) && ownsSocket(name))
    .map((pid) => ({
      pid: Number(pid),
      async findProgram() {
        const executable = readlinkSync(`/proc/${pid}/exe`);
        // An update has replaced the file while the program ran.
        return path.basename(executable.replace(/ \(deleted\)$/, ""));
      },
    }));
}

/** Returns undefined when the work throws: processes end, and those of other accounts can't be inspected. */
function attempt<T>(work: () => T): T | undefined {
  try {
    return work();
  } catch {
    return undefined;
  }
}

async function findOnMac(port: number): Promise<PortOwner[]> {
  const pids = await run("lsof", "-nP", "-t", `-iTCP:${port}`, "-sTCP:LISTEN");
  return pids
    .split("\n")
    .filter(Boolean)
    .map((pid) => ({
      pid: Number(pid),
      findProgram: async () => path.basename((await run("ps", "-o", "comm=", "-p", pid)).trim()),
    }));
}

const run = (tool: string, ...args: string[]) => runTool(tool, args, TOOL_TIMEOUT_MS);

async function findOnWindows(port: number): Promise<PortOwner[]> {
  return listeningPids(await run("netstat", "-ano"), port).map((pid) => ({
    pid: Number(pid),
    async findProgram() {
      const row = await run("tasklist", "/FI", `PID eq ${pid}`, "/FO", "CSV", "/NH");
      return /^"([^"]+)"/.exec(row.trim())?.[1] ?? "";
    },
  }));
}
