// Chooses the browser's profile folder. A profile suits only the browser that wrote it: an older one warns at
// each start that it can't use it. What the user would miss goes along when another browser takes over.
import { createHash } from "node:crypto";
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import os from "node:os";
import path from "node:path";
import type { InstalledBrowser } from "./find-browser.js";
import { moveFile } from "./move-file.js";

/** The pages' storage, and settings such as the zoom. Every browser can read both. */
const KEPT = ["Local Storage", "Preferences"];

/**
 * Returns the profile folder for this browser. The last browser's profile is the one that counts, and the file
 * `last-browser` names it. Must only be called while this process has no running browser.
 */
export function provideProfileFolder(userData: string, browser: InstalledBrowser): string {
  const record = path.join(userData, "last-browser");
  const last = readRecord(record);
  const profile = locateProfile(userData, browser);
  if (last?.program === browser.program && existsSync(profile)) return profile;

  // The snap's profile is gone if the snap was removed. The other one still has what it held before.
  const former = [locateProfile(userData, last), locateProfile(userData)].find((folder) =>
    existsSync(folder),
  );
  clean(profile);
  if (former && former !== profile) {
    copyKept(former, profile);
    clean(former);
  }
  // Until this is written, the next start does the same again.
  mkdirSync(userData, { recursive: true, mode: 0o700 });
  writeFileSync(`${record}.new`, JSON.stringify(browser), { mode: 0o600, flush: true });
  moveFile(`${record}.new`, record);
  return profile;
}

/** A snap can't write to the application's data folder, which is hidden, but has a folder of its own. */
export function locateProfile(
  userData: string,
  browser?: Pick<InstalledBrowser, "isSnap">,
): string {
  if (!browser?.isSnap) return path.join(userData, "Browser");
  const key = createHash("sha256").update(path.resolve(userData)).digest("hex").slice(0, 8);
  const name = `${path.basename(userData)}-${key}`;
  return path.join(os.homedir(), "snap/chromium/common", name);
}

function readRecord(file: string): InstalledBrowser | undefined {
  try {
    return JSON.parse(readFileSync(file, "utf8")) as InstalledBrowser;
  } catch {
    // The first start has none.
    return undefined;
  }
}

/** Deletes everything but the kept items. Memory dumps, which can hold a password, go too. */
function clean(profile: string): void {
  const pages = path.join(profile, "Default");
  const rest = [
    ...list(profile).filter((name) => name !== "Default"),
    ...list(pages)
      .filter((name) => !KEPT.includes(name))
      .map((name) => path.join("Default", name)),
  ];
  for (const name of rest) {
    try {
      rmSync(path.join(profile, name), { recursive: true, force: true, maxRetries: 2 });
    } catch (error) {
      console.warn("[browser] a former profile can't be deleted:", (error as Error).message);
    }
  }
}

function list(folder: string): string[] {
  return existsSync(folder) ? readdirSync(folder) : [];
}

function copyKept(from: string, to: string): void {
  mkdirSync(path.join(to, "Default"), { recursive: true, mode: 0o700 });
  for (const name of KEPT) {
    const [source, target] = [from, to].map((profile) => path.join(profile, "Default", name));
    rmSync(target!, { recursive: true, force: true });
    if (existsSync(source!)) cpSync(source!, target!, { recursive: true });
  }
}
