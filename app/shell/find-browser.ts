import { accessSync, closeSync, constants, openSync, readSync, realpathSync } from "node:fs";
import path from "node:path";

export interface InstalledBrowser {
  program: string;
  /** Installed by Ubuntu's package system "snap", which keeps the browser out of hidden folders of the home folder. */
  isSnap: boolean;
}

/** Command names, looked up on the PATH. */
const LINUX_COMMANDS = [
  "chromium",
  "google-chrome-stable",
  "google-chrome",
  "chromium-browser",
  "microsoft-edge-stable",
  "microsoft-edge",
];

/**
 * The least likely default browser comes first: macOS may send a link that the user clicks in another program
 * to a running instance of the default browser, and if that is ours, the link is lost.
 */
const MAC_PROGRAMS = [
  "Chromium.app/Contents/MacOS/Chromium",
  "Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
  "Google Chrome.app/Contents/MacOS/Google Chrome",
];

const WINDOWS_PROGRAMS = [
  "Google\\Chrome\\Application\\chrome.exe",
  "Chromium\\Application\\chrome.exe",
  "Microsoft\\Edge\\Application\\msedge.exe",
];

/** More than the longest script that starts a browser. */
const SCRIPT_BYTES = 10_000;

/** Returns the browser that the environment names, or else all that are installed, the preferred one first. */
export function findBrowsers(platform = process.platform, env = process.env): InstalledBrowser[] {
  const named = env.ZUDERUD_EVIDUV_BROWSER;
  const programs = named
    ? [named]
    : candidates(platform, env).filter(isProgram).filter(isFirstName);
  const browsers = programs.map((program) => ({ program, isSnap: isSnap(program) }));
  // A snap can't read the application's pages everywhere.
  return [...browsers.filter(({ isSnap }) => !isSnap), ...browsers.filter(({ isSnap }) => isSnap)];
}

export function findBrowser(platform = process.platform, env = process.env): string | undefined {
  return findBrowsers(platform, env)[0]?.program;
}

function candidates(platform: NodeJS.Platform, env: NodeJS.ProcessEnv): string[] {
  const combine = (folders: (string | undefined)[], programs: string[]) =>
    programs.flatMap((program) =>
      folders.filter((folder) => folder).map((folder) => path.join(folder!, program)),
    );
  if (platform === "win32") {
    const folders = [env.PROGRAMFILES, env["PROGRAMFILES(X86)"], env.LOCALAPPDATA];
    return combine(folders, WINDOWS_PROGRAMS);
  }
  if (platform === "darwin") {
    return combine(["/Applications", path.join(env.HOME ?? "/", "Applications")], MAC_PROGRAMS);
  }
  return combine((env.PATH ?? "").split(path.delimiter), LINUX_COMMANDS);
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Many browsers have several names, and some systems list the same folder twice. */
function isFirstName(program: string, index: number, programs: string[]): boolean {
  const file = realpathSync(program);
  return programs.findIndex((other) => realpathSync(other) === file) === index;
}

/** A snap's command is a link to the program `snap`. Ubuntu's `chromium-browser` is a script that starts a snap. */
function isSnap(program: string): boolean {
  try {
    return (
      path.basename(realpathSync(program)) === "snap" || readStart(program).includes("/snap/bin/")
    );
  } catch {
    return false;
  }
}

function readStart(file: string): string {
  const start = Buffer.alloc(SCRIPT_BYTES);
  const descriptor = openSync(file, "r");
  try {
    return start.toString("latin1", 0, readSync(descriptor, start));
  } finally {
    closeSync(descriptor);
  }
}
