// Finds Monero's wallet program and copies it, with its libraries, into the application's own folder.
// Only that copy is ever run: the original may be replaced or removed at any time.
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  utimesSync,
} from "node:fs";
import path from "node:path";
import { desktop } from "../../../shell/index.js";
import { getUserDataPaths } from "../../config/folders.js";
import { moneroWalletRpcBinaryName } from "../../config/program-names.js";
import { adviseOnRemoval, describeRefusal } from "../../wallet-program/blocked-program.js";
import { deleteReplacedFiles, replaceProgramFile } from "../../wallet-program/program-copy.js";
import { PLATFORM_FOLDER } from "./platform-folder.js";

/** File systems store times with different precision. */
const MTIME_TOLERANCE_MS = 5;
/** Where a Linux system's package manager puts the program. */
const SYSTEM_FOLDER = "/usr/bin";
const MAC_PROGRAM_FOLDER = path.join("Contents", "MacOS");

/** The paths where the program may be, starting with the copy that is run. `override` is the user's choice, or "". */
export function moneroWalletRpcCandidates(override: string): string[] {
  const found = moneroSourceRoots(override).map(candidateBinaryInRoot);
  const { moneroRuntimePath } = getUserDataPaths();
  return [...new Set([moneroRuntimePath, ...found.filter((program) => program !== null)])];
}

/** The program to run, brought up to date; null if there is none. */
export function resolveMoneroWalletRpcPath(override: string): string | null {
  const { moneroRuntimePath } = getUserDataPaths();
  const program = moneroSourceRoots(override).map(candidateBinaryInRoot).find(Boolean);
  if (!program && !existsSync(moneroRuntimePath)) return null;
  try {
    if (program) stage(program);
    // The user may have put it there without making it executable.
    chmodSync(moneroRuntimePath, 0o755);
  } catch (error) {
    throw describeRefusal(error, moneroRuntimePath);
  }
  return moneroRuntimePath;
}

/** Names the one folder that the user can fill on every system, and that updates leave alone. */
export function explainMissingProgram(): string {
  const { moneroRuntimePath } = getUserDataPaths();
  mkdirSync(path.dirname(moneroRuntimePath), { recursive: true });
  const install = usesSystemProgram() ? 'Install the package "monero", or put' : "Put";
  return `Monero's wallet program is missing. ${adviseOnRemoval(moneroRuntimePath)} ${install} ${moneroWalletRpcBinaryName()} from getmonero.org into that folder and try again.`;
}

/** A package manager's program may be too old for the user's wallets, so a packaged copy doesn't use it. */
function usesSystemProgram(): boolean {
  return process.platform === "linux" && !desktop.isPackaged;
}

/** The folders to search, starting with the user's choice. */
function moneroSourceRoots(override: string): string[] {
  const { resourcesDir, moneroRuntimeDir } = getUserDataPaths();
  const chosen = statSync(override, { throwIfNoEntry: false });
  const roots = [
    ...(chosen ? [chosen.isDirectory() ? override : path.dirname(override)] : []),
    ...(desktop.isPackaged
      ? []
      : [path.join(desktop.getFolder("application"), "build", "vendor", PLATFORM_FOLDER)]),
    path.join(resourcesDir, PLATFORM_FOLDER),
    resourcesDir,
    ...(usesSystemProgram() ? [SYSTEM_FOLDER] : []),
  ];
  const resolved = new Set(roots.map((folder) => path.resolve(folder)));
  resolved.delete(path.resolve(moneroRuntimeDir));
  return [...resolved];
}

function candidateBinaryInRoot(root: string): string | null {
  const folders = ["", MAC_PROGRAM_FOLDER, "MacOS"];
  const programs = folders.map((folder) => path.join(root, folder, moneroWalletRpcBinaryName()));
  return programs.find((program) => existsSync(program)) ?? null;
}

function stage(program: string): void {
  const { moneroRuntimeDir, moneroRuntimePath } = getUserDataPaths();
  const folder = path.dirname(program);
  if (folder.endsWith(path.sep + MAC_PROGRAM_FOLDER)) {
    // An application bundle is only valid as a whole.
    copyFolder(path.dirname(folder), path.join(moneroRuntimeDir, "Contents"));
  } else {
    deleteReplacedFiles(moneroRuntimeDir);
    // The folder may be one of the system's, with many other files in it.
    copyFolder(folder, path.dirname(moneroRuntimePath), isProgramOrLibrary);
  }
}

function isProgramOrLibrary(name: string): boolean {
  return name === moneroWalletRpcBinaryName() || /\.(dll|dylib|so)$|\.so\./i.test(name);
}

function copyFolder(source: string, target: string, isWanted = (_name: string) => true): void {
  for (const name of readdirSync(source).filter(isWanted)) {
    const [from, to] = [path.join(source, name), path.join(target, name)];
    const stats = statSync(from, { throwIfNoEntry: false });
    if (stats?.isDirectory()) copyFolder(from, to);
    else if (stats?.isFile()) copyFileIfNeeded(from, to);
  }
}

/** This runs at every start. A new copy takes time, and makes virus scanners check the file again. */
function copyFileIfNeeded(source: string, target: string): void {
  const wanted = statSync(source);
  const present = statSync(target, { throwIfNoEntry: false });
  const isSame =
    present?.size === wanted.size &&
    Math.abs(present.mtimeMs - wanted.mtimeMs) <= MTIME_TOLERANCE_MS;
  if (isSame) return;
  replaceProgramFile(target, readFileSync(source));
  utimesSync(target, wanted.atimeMs / 1000, wanted.mtimeMs / 1000);
}
