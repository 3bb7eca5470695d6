import { execFile, spawn } from "node:child_process";
import { promisify } from "node:util";

const execute = promisify(execFile);

/** A program that is still running after this time counts as having opened its target. */
const OPEN_LIMIT_MS = 3000;

export interface ProgramResult {
  /** Null if the program was killed. */
  code: number | null;
  output: string;
  errorOutput: string;
}

/** Runs one of the system's programs to its end, without a shell. Throws only when it can't be started. */
export async function runProgram(
  program: string,
  args: string[],
  env: Record<string, string> = {},
): Promise<ProgramResult> {
  try {
    const { stdout, stderr } = await execute(program, args, { env: { ...process.env, ...env } });
    return { code: 0, output: stdout, errorOutput: stderr };
  } catch (error) {
    const { code, stdout, stderr } = error as {
      code: number | string | null;
      stdout: string;
      stderr: string;
    };
    if (typeof code === "string") throw error;
    return { code, output: stdout, errorOutput: stderr };
  }
}

/** Starts a program that may outlive this process. */
export function handToProgram(program: string, args: string[], successCodes = [0]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: "ignore", detached: true });
    const timer = setTimeout(resolve, OPEN_LIMIT_MS);
    child.on("error", reject);
    child.on("exit", (code) => {
      clearTimeout(timer);
      if (successCodes.includes(code!)) resolve();
      else reject(new Error(`${program} failed with code ${code}`));
    });
  });
}
