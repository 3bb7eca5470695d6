// Finds files that moved together with the application's data, perhaps to another system.
import path from "node:path";
import type { DataFolderRecord } from "../../contract/records/configuration.js";
import { readNames } from "../atomic-file.js";
import type { Follow } from "../config/setting-readers.js";
import { hashWalletPath, isWalletInReach, normalizeWalletPath } from "../wallet-path.js";

/** The returned function returns any other path unchanged. */
export function createFollow({ current, former }: DataFolderRecord): Follow {
  const known = new Map<string, string>();
  return (file) => {
    const found = known.get(file) ?? findMoved(file, former, current);
    known.set(file, found);
    return found;
  };
}

/** Returns the keys that a wallet had in the former folders. */
export function findFormerKeys(
  walletFile: string,
  { current, former }: DataFolderRecord,
): string[] {
  // The saved path of a wallet on Windows has lost the case of its letters.
  const found = namesBelow(current, walletFile)?.reduce(findInside, current);
  const names = found && namesBelow(current, found);
  if (!names) return [];
  return former.map((folder) => {
    const platform = isWindowsPath(folder) ? "win32" : "linux";
    return hashWalletPath(normalizeWalletPath([folder, ...names].join("/"), platform));
  });
}

function findMoved(file: string, former: string[], current: string): string {
  for (const folder of former) {
    const names = namesBelow(folder, file);
    if (!names) continue;
    const moved = names.reduce(findInside, current);
    // Some files may have stayed behind.
    return isWalletInReach(file) && !isWalletInReach(moved) ? file : moved;
  }
  return file;
}

/** Returns the names that lead from a folder to a file in it, or null for a file elsewhere. */
function namesBelow(folder: string, file: string): string[] | null {
  const separator = isWindowsPath(folder) ? /[\\/]+/ : "/";
  const outer = folder.split(separator);
  const names = file.split(separator);
  // Most disks of Windows and macOS ignore the case of letters.
  const isInside = outer.every((name, at) => name.toLowerCase() === names[at]?.toLowerCase());
  return isInside && names.length > outer.length ? names.slice(outer.length) : null;
}

/** The keys of saved maps hold Windows paths in lower case, which other systems wouldn't find. */
function findInside(folder: string, name: string): string {
  const names = readNames(folder);
  const isSame = (other: string) => other.toLowerCase() === name.toLowerCase();
  return path.join(folder, names.includes(name) ? name : (names.find(isSame) ?? name));
}

const isWindowsPath = (file: string) => !file.startsWith("/");
