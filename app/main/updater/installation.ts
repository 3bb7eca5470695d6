// An installed copy is a folder with each version in a folder of its own, a small file that names the
// version to start, and a launcher that reads it. An update adds a folder and then replaces that file
// atomically: until then, whatever goes wrong, the old version starts.
import { existsSync, mkdtempSync, rmdirSync } from "node:fs";
import { chmod, cp, open, readdir, readFile, rm } from "node:fs/promises";
import path from "node:path";
import { writeFileAtomic } from "../atomic-file.js";
import { unpack } from "./archive.js";
import { tryVersion } from "./trial-run.js";

/** The copy's folder inside an archive. */
export const INSTALLATION = "zuderud-eviduv";
export const VERSIONS = "versions";
/** Names the version to start. */
export const CURRENT_FILE = "current";
/** These are inside a version's folder. */
export const NODE_PROGRAM = process.platform === "win32" ? "node.exe" : "node";
export const APPLICATION = "application";
export const MAIN_MODULE = `${APPLICATION}/app/main/main.js`;

const REFUSALS = new Set<string | undefined>(["EACCES", "EPERM", "EROFS"]);

/** The installed copy whose running version lies in `runningFolder`. */
export function openInstallation(runningFolder: string) {
  const versions = path.dirname(runningFolder);
  const root = path.dirname(versions);
  const currentFile = path.join(root, CURRENT_FILE);

  async function readCurrent(): Promise<string> {
    return (await readFile(currentFile, "utf8")).trim();
  }

  /** Whether this account may install the version, or another account that shares the copy has done so. */
  async function canInstall(version: string): Promise<boolean> {
    return mayWriteTo(versions) || (await readCurrent()) === version;
  }

  /** Returns the command that starts a version. */
  function commandOf(version: string): [string, string] {
    const folder = path.join(versions, version);
    return [path.join(folder, NODE_PROGRAM), path.join(folder, MAIN_MODULE)];
  }

  /** The running version stays the one to start. Throws `UnfitRelease` if the new one can't start. */
  async function addVersion(version: string, archive: string): Promise<void> {
    // Another account that shares the copy has installed it.
    if ((await readCurrent()) === version) return;
    const folder = path.join(versions, version);
    await rm(folder, { recursive: true, force: true });
    try {
      await unpack(archive, `${INSTALLATION}/${VERSIONS}/${version}`, root);
      const plugins = path.join(runningFolder, "plugins");
      if (existsSync(plugins)) await cp(plugins, path.join(folder, "plugins"), { recursive: true });
      await flushFiles(folder);
      await tryVersion(commandOf(version));
    } catch (error) {
      // What was written so far may be what fills the disk. Windows may still lock a program that has just ended, which
      // mustn't hide the reason for the failure: the next attempt removes the folder. `maxRetries` could take hours here,
      // because each folder repeats the retries of everything in it.
      await rm(folder, { recursive: true, force: true }).catch(() => {});
      throw error;
    }
  }

  /** Makes an added version the one to start. Returns the command that starts it. */
  async function switchTo(version: string): Promise<string[]> {
    if ((await readCurrent()) !== version) {
      writeFileAtomic(currentFile, version);
      // The launcher reads it for every account that shares the copy.
      await chmod(currentFile, 0o644);
    }
    return commandOf(version);
  }

  /** Removes every version but the running one and the one that starts next. */
  async function removeOtherVersions(): Promise<void> {
    const kept = [path.basename(runningFolder), await readCurrent()];
    const others = (await readdir(versions)).filter((version) => !kept.includes(version));
    for (const version of others) await rm(path.join(versions, version), { recursive: true });
  }

  return { canInstall, addVersion, switchTo, removeOtherVersions };
}

/** Tries it, because Windows offers no other way to tell. A full disk doesn't count as a refusal. */
function mayWriteTo(folder: string): boolean {
  try {
    rmdirSync(mkdtempSync(path.join(folder, "try-")));
    return true;
  } catch (error) {
    return !REFUSALS.has((error as NodeJS.ErrnoException).code);
  }
}

/** Without this, a power failure could leave the new version named but not written. */
async function flushFiles(folder: string): Promise<void> {
  // Windows flushes only what is open for writing.
  const flags = process.platform === "win32" ? "r+" : "r";
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const file = await open(path.join(entry.parentPath, entry.name), flags);
    await file.sync().finally(() => file.close());
  }
}
