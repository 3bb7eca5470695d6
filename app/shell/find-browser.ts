import { accessSync, constants } from "node:fs";
import path from "node:path";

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

/** Returns the browser that the environment names, or else the first one installed. */
export function findBrowser(platform = process.platform, env = process.env): string | undefined {
  return env.ZUDERUD_EVIDUV_BROWSER || candidates(platform, env).find(isProgram);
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
