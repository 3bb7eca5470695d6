import { execFile } from "node:child_process";
import { promisify } from "node:util";

/** Runs a program that comes with the system, and returns what it prints. */
export async function runTool(tool: string, args: string[], timeoutMs: number): Promise<string> {
  const options = { timeout: timeoutMs, windowsHide: true, maxBuffer: Infinity };
  return (await promisify(execFile)(tool, args, options)).stdout;
}
