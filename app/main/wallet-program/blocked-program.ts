// Recognises a wallet program that an antivirus program or the system keeps from running, and says what to do.
import path from "node:path";
import { desktop } from "../../shell/index.js";

/** Windows has no code of its own for "This file contains a virus", so Node.js reports `UNKNOWN`. */
const BLOCKED_CODES = new Set<string | undefined>([
  "EACCES",
  "EPERM",
  "ENOENT",
  "EBUSY",
  "UNKNOWN",
]);
/** This part of Windows 11 blocks unsigned programs and has no list of allowed ones. */
const SMART_APP_CONTROL_ADVICE =
  " If Windows says that Smart App Control blocked it, that doesn't help: only turning off Smart App Control in Windows Security does.";
/** A shell's exit code for a program that the system refuses to run. */
const REFUSED_TO_SHELL = 126;

interface Ending {
  code: number | null;
  signal?: NodeJS.Signals | null;
  /** Everything that the program printed. */
  output: string;
}

/** `program` is the application's copy, the only one that is run; `source` is the file that couldn't be copied. */
export function explainBlockedProgram(program: string, source = program): string {
  return `The wallet program ${path.basename(program)} can't run. An antivirus program may have removed or blocked it, or this computer allows no programs in its folder. Allow ${foldersToAllow(program, source)}, then try again.${process.platform === "win32" ? SMART_APP_CONTROL_ADVICE : ""}`;
}

/** For a program that is missing. Its new copy would be removed, too, so callers tell the user to put it into this folder. */
export function adviseOnRemoval(program: string): string {
  return `If an antivirus program removed it, first allow the folder ${path.dirname(program)} there.`;
}

/** Whether the system refused to run or copy a program. */
export function isRefusal(error: unknown): boolean {
  return BLOCKED_CODES.has((error as NodeJS.ErrnoException).code);
}

/** Returns a refusal with a message for the user, and any other error unchanged. */
export function describeRefusal(error: unknown, program: string): Error {
  if (!isRefusal(error)) return error as Error;
  const { message, syscall, path: file } = error as NodeJS.ErrnoException;
  console.warn("[wallet program] refused:", message);
  // The command of a start may be the shell.
  const source = syscall?.startsWith("spawn") ? program : file;
  return new Error(explainBlockedProgram(program, source), { cause: error });
}

/** Whether a program was killed before it could do anything. One that fails by itself prints why. */
export function isKilledAtOnce({ code, signal, output }: Ending): boolean {
  if (code === REFUSED_TO_SHELL) return true;
  // Windows reports a killed program as one that returned 1.
  return !output.trim() && (signal === "SIGKILL" || code === 1);
}

function foldersToAllow(...programs: string[]): string {
  const installed = desktop.isPackaged ? [desktop.getFolder("resources")] : [];
  const others = programs
    .map((program) => path.dirname(program))
    .filter((folder) => !installed.some((outer) => folder.startsWith(outer + path.sep)));
  const folders = [...new Set([...others, ...installed])];
  return `the folder${folders.length > 1 ? "s" : ""} ${folders.join(" and ")}`;
}
