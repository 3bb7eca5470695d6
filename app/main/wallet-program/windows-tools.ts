// What Windows tells about processes, through the programs that come with it.
import path from "node:path";
import { windowsProgram } from "../../shell/index.js";
import { runTool } from "../run-tool.js";

/** PowerShell alone may need several seconds to start. */
const TOOL_TIMEOUT_MS = 15_000;
const TICKS_PER_SECOND = 10_000_000;

export interface Process {
  pid: number;
  parent: number;
  /** The program and its arguments with spaces between them, as other systems list it. */
  command: string;
}

const lastSeen = new Map<string, Process[]>();

/**
 * The processes whose executable has the same file name. Command lines take seconds to read, so they are
 * read only when there is a new process.
 */
export async function listOnWindows(program: string): Promise<Process[]> {
  const name = path.basename(program);
  const rows = await run("tasklist.exe", "/FI", `IMAGENAME eq ${name}`, "/FO", "CSV", "/NH");
  const pids = Array.from(rows.matchAll(/^"[^"]+","(\d+)"/gm), ([, pid]) => Number(pid));
  let processes = (lastSeen.get(name) ?? []).filter(({ pid }) => pids.includes(pid));
  if (processes.length < pids.length) processes = await describeProcesses(name);
  lastSeen.set(name, processes);
  return processes;
}

async function describeProcesses(name: string): Promise<Process[]> {
  // PowerShell's own output to a pipe is broken into lines of 80 characters.
  const output = await runPowerShell(
    `[Console]::OutputEncoding = [Text.Encoding]::UTF8
Get-CimInstance Win32_Process -Filter 'Name = ''${name}''' | ForEach-Object {
  [Console]::WriteLine('{0} {1} {2}', $_.ProcessId, $_.ParentProcessId, $_.CommandLine)
}`,
  );
  return Array.from(output.matchAll(/^\s*(\d+) (\d+) (.*?)\r?$/gm), ([, pid, parent, command]) => {
    // Arguments with a space are in quotes, which can't be part of a file name.
    return { pid: Number(pid), parent: Number(parent), command: command!.replaceAll('"', "") };
  });
}

/** The processor time that a process has used so far; null when the system can't tell. */
export async function readCpuSecondsOnWindows(pid: number | undefined): Promise<number | null> {
  if (!pid) return null;
  try {
    const ticks = await runPowerShell(`(Get-Process -Id ${pid}).TotalProcessorTime.Ticks`);
    return /^\d+\s*$/.test(ticks) ? Number(ticks) / TICKS_PER_SECOND : null;
  } catch {
    return null;
  }
}

const runPowerShell = (script: string) =>
  run("powershell.exe", "-NoProfile", "-NonInteractive", "-Command", script);

const run = (tool: string, ...args: string[]) =>
  runTool(windowsProgram(tool), args, TOOL_TIMEOUT_MS);
