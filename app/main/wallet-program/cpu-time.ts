import { readFile } from "node:fs/promises";
import { runTool } from "../run-tool.js";

const PROBE_TIMEOUT_MS = 1_500;
const BUSY_SECONDS = 0.2;
/** The kernel reports in this unit on every machine that the application runs on. */
const TICKS_PER_SECOND = 100;
const DAYS_HOURS_MINUTES_SECONDS = /^(?:(\d+)-)?(?:(\d+):)?(\d+):(\d+(?:\.\d+)?)$/;

/** Reads `ps`' form of a time: days, hours, minutes and seconds, the first two only where needed. */
function parsePsCpuTime(text: string): number | null {
  const match = DAYS_HOURS_MINUTES_SECONDS.exec(text);
  if (!match) return null;
  const [days, hours, minutes, seconds] = match.slice(1).map((part) => Number(part ?? 0));
  return ((days! * 24 + hours!) * 60 + minutes!) * 60 + seconds!;
}

/** Returns a function that tells whether a process has worked since the last call, or `ifUnknown`. */
export function createCpuWatch(
  pid: number | undefined,
  known: number | null = null,
  readCpuSeconds = readProcCpuSeconds,
  { ifUnknown = false } = {},
): () => Promise<boolean> {
  return async () => {
    const before = known;
    const reading = await readCpuSeconds(pid);
    known = reading ?? before;
    if (reading === null || before === null) return ifUnknown;
    return reading - before >= BUSY_SECONDS;
  };
}

/** The processor time that a process has used so far; null where the system can't tell. */
async function readProcCpuSeconds(pid: number | undefined): Promise<number | null> {
  if (!pid || process.platform === "win32") return null;
  try {
    if (process.platform === "linux") return parseStat(await readFile(`/proc/${pid}/stat`, "utf8"));
    const time = await runTool("ps", ["-o", "time=", "-p", String(pid)], PROBE_TIMEOUT_MS);
    return parsePsCpuTime(time.trim());
  } catch {
    return null;
  }
}

/** Adds the time in the program to the time in the kernel. The process name before them may contain any character. */
function parseStat(stat: string): number {
  const [userTicks, kernelTicks] = stat
    .slice(stat.lastIndexOf(")") + 2)
    .split(" ")
    .slice(11, 13);
  return (Number(userTicks) + Number(kernelTicks)) / TICKS_PER_SECOND;
}
