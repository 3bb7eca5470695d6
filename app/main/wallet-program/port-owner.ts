// Finds out whether a program listens on a port of this machine. Another one may listen there instead.
import type { ChildProcess } from "node:child_process";
import { readdirSync, readFileSync, readlinkSync } from "node:fs";
import { windowsProgram } from "../../shell/index.js";
import { runTool } from "../run-tool.js";
import { isAlive } from "./child-process.js";

const TOOL_TIMEOUT_MS = 3_000;
const LISTENING = "0A";

const checks: Partial<Record<NodeJS.Platform, typeof listensOnMac>> = {
  darwin: listensOnMac,
  win32: listensOnWindows,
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

export async function isListeningOn(port: number, pid: number): Promise<boolean> {
  const check = checks[process.platform] ?? listensOnLinux;
  try {
    return await check(port, pid);
  } catch (error) {
    console.warn(`[port-owner] port ${port}:`, (error as Error).message);
    return false;
  }
}

/** Checked until it is true once: a program that listens goes on until it ends or is told to stop. */
export function createListenerCheck(child: ChildProcess, port: number): () => Promise<boolean> {
  let isProven = false;
  return async () => {
    isProven ||= isAlive(child) && (await isListeningOn(port, child.pid!));
    return isProven && isAlive(child);
  };
}

function listensOnLinux(port: number, pid: number): boolean {
  const tables = ["tcp", "tcp6"].map((name) =>
    attempt(() => readFileSync(`/proc/net/${name}`, "utf8")),
  );
  const inodes = tables.flatMap((table) => listeningInodes(table ?? "", port));
  const sockets = inodes.map((inode) => `socket:[${inode}]`);
  const files = attempt(() => readdirSync(`/proc/${pid}/fd`)) ?? [];
  return files.some((fd) =>
    sockets.includes(attempt(() => readlinkSync(`/proc/${pid}/fd/${fd}`)) ?? ""),
  );
}

/** Returns undefined when the work throws, because the process has ended or closed the file. */
function attempt<T>(work: () => T): T | undefined {
  try {
    return work();
  } catch {
    return undefined;
  }
}

async function listensOnMac(port: number, pid: number): Promise<boolean> {
  const pids = await run("lsof", "-nP", "-t", `-iTCP:${port}`, "-sTCP:LISTEN");
  return pids.split("\n").includes(String(pid));
}

async function listensOnWindows(port: number, pid: number): Promise<boolean> {
  const table = await run(windowsProgram("netstat.exe"), "-ano");
  return listeningPids(table, port).includes(String(pid));
}

const run = (tool: string, ...args: string[]) => runTool(tool, args, TOOL_TIMEOUT_MS);
