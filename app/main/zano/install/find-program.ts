// Finds Zano's wallet program and copies it, with its libraries, into the application's own folder.
// Only that copy is ever run: the original may be replaced or removed at any time.
import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, statSync } from "node:fs";
import path from "node:path";
import { desktop } from "../../../shell/index.js";
import { getConfig } from "../../config/config.js";
import { getUserDataPaths } from "../../config/folders.js";
import { simplewalletBinaryName } from "../../config/program-names.js";
import { adviseOnRemoval, describeRefusal } from "../../wallet-program/blocked-program.js";
import { deleteReplacedFiles, replaceProgramFile } from "../../wallet-program/program-copy.js";
import { isManagedProcessRunning } from "../program/index.js";
import { assertSupportedZanoBinary } from "./compatibility.js";
import { stageRuntime } from "./macos.js";

const SEARCH_DEPTH = 4;

const isMac = () => process.platform === "darwin";

const bundledMacPayload = () =>
  path.join(getUserDataPaths().resourcesDir, "zano-macos", "Contents");

export function simplewalletSourceRoots(override: string): string[] {
  const { resourcesDir, simplewalletRuntimeDir } = getUserDataPaths();
  const hasOverride = override !== "" && existsSync(override);
  if (hasOverride && isMac()) return [contentsAround(path.resolve(override))];

  const vendor = path.join(desktop.getFolder("application"), "build", "vendor");
  const ownFolder = process.platform === "win32" ? "simplewallet-win" : "simplewallet-linux";
  const roots = [
    ...(hasOverride ? [path.dirname(override)] : []),
    ...(desktop.isPackaged
      ? []
      : [path.join(vendor, isMac() ? `zano-macos-${process.arch}/Contents` : ownFolder)]),
    isMac() ? bundledMacPayload() : path.join(resourcesDir, ownFolder),
    resourcesDir,
    ...findBinaryDirs(resourcesDir),
  ];
  const resolved = new Set(roots.map((folder) => path.resolve(folder)));
  resolved.delete(path.resolve(simplewalletRuntimeDir));
  return [...resolved];
}

/** Where the program may be, starting with the copy that is run. */
export function simplewalletExeCandidates(override: string): string[] {
  const sources = simplewalletSourceRoots(override).map(programIn);
  return [...new Set([getUserDataPaths().simplewalletRuntimePath, ...sources])];
}

/** The program to run, brought up to date and checked; null when there is none. */
export function resolveSimplewalletExePath(override: string): string | null {
  if (isMac() && override && !existsSync(override)) {
    throw new Error(
      "The custom Zano backend no longer exists. Clear its path in Settings or select the prepared macOS payload.",
    );
  }
  const { simplewalletRuntimePath } = getUserDataPaths();
  try {
    return prepareCopy(override, simplewalletRuntimePath);
  } catch (error) {
    throw describeRefusal(error, simplewalletRuntimePath);
  }
}

function prepareCopy(override: string, simplewalletRuntimePath: string): string | null {
  const isSigned = (folder: string) =>
    desktop.isPackaged && !override && folder === path.resolve(bundledMacPayload());
  const hasProgram =
    simplewalletSourceRoots(override).some((folder) =>
      syncSimplewalletRuntimeFromDir(folder, isSigned(folder)),
    ) ||
    // On macOS a copy isn't run without a payload to verify it against.
    (!isMac() && existsSync(simplewalletRuntimePath));
  if (!hasProgram) return null;
  if (!isMac()) {
    chmodSync(simplewalletRuntimePath, 0o755);
    assertSupportedZanoBinary(simplewalletRuntimePath);
  }
  return simplewalletRuntimePath;
}

/** The program that the user chose in the system's file dialog, if any. */
export function chosenSimplewallet(): string {
  return String(getConfig().simplewalletExePath ?? "").trim();
}

export function requireResolvedExe(): string {
  const program = resolveSimplewalletExePath(chosenSimplewallet());
  if (program) return program;
  throw new Error(
    `Zano's wallet program, simplewallet, was not found. ${adviseOnMissingProgram()} Download it from zano.org into that folder, then choose it in Zano's Settings → Info, or reinstall Zuderud Eviduv.`,
  );
}

export function adviseOnMissingProgram(): string {
  const { simplewalletRuntimePath } = getUserDataPaths();
  // An antivirus program's settings may offer only folders that exist.
  mkdirSync(path.dirname(simplewalletRuntimePath), { recursive: true });
  return adviseOnRemoval(simplewalletRuntimePath);
}

/** The `Contents` folder around a program that the user chose on macOS. */
function contentsAround(program: string): string {
  const contents = path.dirname(path.dirname(program));
  if (path.basename(contents) === "Contents" && programIn(contents) === program) return contents;
  throw new Error(
    "Select simplewallet inside the prepared macOS Contents/MacOS directory, or clear the custom backend path.",
  );
}

/** On macOS a source is a bundle's `Contents` folder. */
function programIn(folder: string): string {
  return path.join(folder, isMac() ? "MacOS" : "", simplewalletBinaryName());
}

/** The folders below `root` that hold the program, each before its subfolders. */
function findBinaryDirs(root: string, depth = SEARCH_DEPTH): string[] {
  let entries;
  try {
    entries = readdirSync(root, { withFileTypes: true });
  } catch {
    return [];
  }
  const holdsProgram = entries.some(
    (entry) => entry.isFile() && entry.name === simplewalletBinaryName(),
  );
  const folders = depth > 0 ? entries.filter((entry) => entry.isDirectory()) : [];
  return [
    ...(holdsProgram ? [root] : []),
    ...folders.flatMap(({ name }) => findBinaryDirs(path.join(root, name), depth - 1)),
  ];
}

/** False when the folder holds no program. */
function syncSimplewalletRuntimeFromDir(folder: string, signedBundle: boolean): boolean {
  if (!existsSync(programIn(folder))) return false;
  const { simplewalletRuntimeDir } = getUserDataPaths();
  if (isMac()) {
    const running = isManagedProcessRunning();
    stageRuntime(folder, simplewalletRuntimeDir, process.arch, { running, signedBundle });
    return true;
  }
  mkdirSync(simplewalletRuntimeDir, { recursive: true });
  deleteReplacedFiles(simplewalletRuntimeDir);
  for (const name of readdirSync(folder).filter(isSimplewalletRuntimeSupportFile)) {
    copyFileIfNeeded(path.join(folder, name), path.join(simplewalletRuntimeDir, name));
  }
  return true;
}

function isSimplewalletRuntimeSupportFile(name: string): boolean {
  const file = name.toLowerCase();
  return file === simplewalletBinaryName() || /\.(dll|dylib|so)$|\.so\./.test(file);
}

function copyFileIfNeeded(source: string, target: string): void {
  const wanted = statSync(source);
  if (!wanted.isFile()) return;
  const present = statSync(target, { throwIfNoEntry: false });
  if (present?.size === wanted.size && present.mtimeMs >= wanted.mtimeMs) return;
  replaceProgramFile(target, readFileSync(source));
}
