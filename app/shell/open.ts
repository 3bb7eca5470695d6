// Opens links and folders with the system's programs, and reads the system's camera setting.
import path from "node:path";
import type { CameraStatus } from "./desktop.js";
import { handToProgram, runProgram } from "./run-program.js";
import { windowsProgram } from "./windows-program.js";

const CAMERA_SWITCH =
  "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\CapabilityAccessManager\\ConsentStore\\webcam";

/** Passes on a full URL, so that no program can mistake it for one of its options. */
export const openExternal = async (url: string) => open(new URL(url).href);

export async function openFolder(folder: string): Promise<void> {
  const target = path.resolve(folder);
  // The handler for links loses letters that the system's code page lacks. Explorer exits with 1 on success.
  if (process.platform === "win32") {
    return handToProgram(windowsProgram("explorer.exe"), [target], [0, 1]);
  }
  return open(target);
}

/** On macOS the setting belongs to the browser, which asks the user itself and doesn't reveal the answer. */
export async function cameraStatus(): Promise<CameraStatus> {
  if (process.platform !== "win32") return "unknown";
  const question = ["query", CAMERA_SWITCH, "/v", "Value"];
  const { output } = await runProgram(windowsProgram("reg.exe"), question);
  if (/\bAllow\b/.test(output)) return "granted";
  return /\bDeny\b/.test(output) ? "denied" : "unknown";
}

async function open(target: string): Promise<void> {
  if (process.platform === "darwin") return handToProgram("open", [target]);
  if (process.platform === "win32") {
    return handToProgram(windowsProgram("rundll32.exe"), ["url.dll,FileProtocolHandler", target]);
  }
  try {
    await handToProgram("xdg-open", [target]);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    throw new Error("Install xdg-utils. The application needs it to open links and folders.", {
      cause: error,
    });
  }
}
