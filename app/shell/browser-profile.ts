// Prepares the browser's profile folder before each start, whatever the last run left there.
import { mkdirSync, readFileSync, readlinkSync, unlinkSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import net from "node:net";
import os from "node:os";
import path from "node:path";
import { PREFERENCES } from "./browser-settings.js";
import { isAnswered } from "./is-answered.js";
import { moveFile } from "./move-file.js";

type Settings = Record<string, unknown>;

/** Must only be called while this process has no running browser. */
export async function prepareProfile(profile: string): Promise<void> {
  mkdirSync(path.join(profile, "Default"), { recursive: true, mode: 0o700 });
  for (const [name, settings] of Object.entries(PREFERENCES)) {
    keepSettings(path.join(profile, name), settings);
  }
  await deleteCrashDumps(getCrashFolder(profile));
  await removeForeignLock(profile);
}

export function getCrashFolder(profile: string): string {
  return path.join(profile, "Crash Dumps");
}

/** A dump holds what the page's memory held: a password, a recovery phrase. */
async function deleteCrashDumps(folder: string): Promise<void> {
  try {
    // Each folder repeats the retries of its files, so all of them take a second.
    await rm(folder, { recursive: true, force: true, maxRetries: 2, retryDelay: 25 });
  } catch (error) {
    // On Windows another program may have a file open. The next start tries again.
    console.warn("[browser] crash dumps can't be deleted:", (error as Error).message);
  }
}

/** Adds the settings to the file, and keeps everything else that the browser has written there. */
function keepSettings(file: string, settings: Settings): void {
  const saved = readSettings(file);
  const text = JSON.stringify(layOver(saved, settings));
  if (text === JSON.stringify(saved)) return;
  const draft = `${file}.new`;
  writeFileSync(draft, text, { mode: 0o600, flush: true });
  moveFile(draft, file);
}

function readSettings(file: string): Settings {
  try {
    const saved: unknown = JSON.parse(readFileSync(file, "utf8"));
    return isSettings(saved) ? saved : {};
  } catch {
    // Not there yet, or cut off by a power failure.
    return {};
  }
}

function layOver(saved: unknown, settings: Settings): Settings {
  const result = isSettings(saved) ? { ...saved } : {};
  for (const [key, value] of Object.entries(settings)) {
    result[key] = isSettings(value) ? layOver(result[key], value) : value;
  }
  return result;
}

function isSettings(value: unknown): value is Settings {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/**
 * The browser's lock is a link to "<host name>-<process id>". The browser removes a stale lock of this host
 * itself, but refuses to start with one of another host. After a power failure there is one if the computer's
 * name has changed since.
 */
async function removeForeignLock(profile: string): Promise<void> {
  const owner = readLink(path.join(profile, "SingletonLock"));
  if (!owner || owner.slice(0, owner.lastIndexOf("-")) === os.hostname()) return;
  // The computer's name may have changed while a browser was running.
  const socket = readLink(path.join(profile, "SingletonSocket"));
  if (socket && (await isAnswered(net.connect(socket)))) return;
  for (const name of ["SingletonLock", "SingletonSocket", "SingletonCookie"]) {
    try {
      unlinkSync(path.join(profile, name));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    }
  }
}

function readLink(file: string): string | undefined {
  try {
    return readlinkSync(file);
  } catch {
    return undefined;
  }
}
