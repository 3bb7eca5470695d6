// Tells this computer's notes from those of the wallet's other holders. A profile can be copied to another
// computer, so the id depends on where the profile is. Two computers with the same id would take each
// other's notes for their own.
import { createHash } from "node:crypto";
import { readFileSync, statSync } from "node:fs";
import os from "node:os";
import { desktop, windowsProgram } from "../../shell/index.js";
import { runTool } from "../run-tool.js";
import { notesConfigEntry } from "./sharing-entry.js";

const ID_DIGITS = 16;
const ANSWER_LIMIT_MS = 5000;

/** How to read the installed system's id. Unlike the computer's name, the user can't change it. */
const QUESTIONS: Partial<Record<NodeJS.Platform, [program: string, args: string[], id: RegExp]>> = {
  darwin: ["ioreg", ["-rd1", "-c", "IOPlatformExpertDevice"], /"IOPlatformUUID" = "(.+)"/],
  win32: [
    "reg.exe",
    ["query", "HKLM\\SOFTWARE\\Microsoft\\Cryptography", "/v", "MachineGuid", "/reg:64"],
    /REG_SZ\s+(\S+)/,
  ],
};

let system: Promise<string> | undefined;

/** Empty for a wallet that never shared its notes. */
export async function getDeviceId(walletFile: string): Promise<string> {
  system ??= nameSystem();
  const systemName = await system;
  const { deviceId: seed } = notesConfigEntry(walletFile);
  return seed && makeDeviceId(seed, systemName, desktop.getFolder("userData"));
}

/**
 * The same place always gives the same id, even if the profile moves away and back, and the id reveals
 * nothing about the place. The system's own id isn't enough: a container may have none, and a cloned disk
 * keeps its old one.
 */
export function makeDeviceId(seed: string, system: string, folder: string): string {
  const place = [system, os.cpus()[0]?.model, folder, statSync(folder).birthtimeMs];
  const digest = createHash("sha256").update(JSON.stringify([seed, ...place]));
  return digest.digest("hex").slice(0, ID_DIGITS);
}

/** Returns "" if the system has no id. */
export async function nameSystem(platform = process.platform): Promise<string> {
  try {
    const question = QUESTIONS[platform];
    if (!question) return readFileSync("/etc/machine-id", "utf8").trim();
    const [name, args, id] = question;
    const program = platform === "win32" ? windowsProgram(name) : name;
    return id.exec(await runTool(program, args, ANSWER_LIMIT_MS))?.[1] ?? "";
  } catch {
    return "";
  }
}
