import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readlinkSync,
  renameSync,
  rmSync,
} from "node:fs";
import path from "node:path";
import type { Desktop } from "../../shell/index.js";
import { findInterruptedWrites, isAlive } from "../atomic-file.js";

const PROFILE_NAME = "ZuderudEviduvDev";

/** A run from the source folder has its own settings. */
export function useDevelopmentProfile(
  desktop: Pick<Desktop, "getFolder" | "setUserDataFolder">,
  platform = process.platform,
): void {
  const profile = path.join(desktop.getFolder("localAppData"), PROFILE_NAME);
  if (platform !== "win32") {
    rescueOldProfile(path.join(desktop.getFolder("temp"), PROFILE_NAME), profile);
  }
  desktop.setUserDataFolder(profile);
}

/** Earlier development builds kept their profile in the system's temporary folder. */
function rescueOldProfile(old: string, profile: string): void {
  try {
    if (!existsSync(profile) && isOwnFolder(old) && !isInUse(old)) moveFolder(old, profile);
  } catch (error) {
    console.warn("[main] dev userData migration failed (starting fresh):", error);
  }
}

/**
 * Any account on the computer can put a folder there, and a profile names the program that gets the wallet's
 * password.
 */
function isOwnFolder(folder: string): boolean {
  const found = lstatSync(folder, { throwIfNoEntry: false });
  const isClosedToOthers = found !== undefined && (found.mode & 0o022) === 0;
  return isClosedToOthers && found.isDirectory() && found.uid === process.getuid?.();
}

/** The browser's lock is a link to "<host name>-<process id>". */
function isInUse(profile: string): boolean {
  try {
    const owner = Number(readlinkSync(path.join(profile, "SingletonLock")).split("-").at(-1));
    return Number.isInteger(owner) && owner > 0 && isAlive(owner);
  } catch {
    return false;
  }
}

function moveFolder(from: string, to: string): void {
  mkdirSync(path.dirname(to), { recursive: true });
  try {
    renameSync(from, to);
  } catch {
    // The folder is on another volume. The copy gets its name only when it is complete: otherwise a part of a
    // profile would be taken for the whole from then on.
    for (const { target, temporary } of findInterruptedWrites(path.dirname(to))) {
      if (target === path.basename(to)) rmSync(temporary, { recursive: true });
    }
    const copy = `${to}.${process.pid}.tmp`;
    try {
      cpSync(from, copy, { recursive: true, verbatimSymlinks: true });
      renameSync(copy, to);
    } finally {
      rmSync(copy, { recursive: true, force: true });
    }
  }
}
