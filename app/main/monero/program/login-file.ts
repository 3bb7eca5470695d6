// Passes the login to the wallet program in a file: other users of the machine can read a command line, and
// could pay with the login.
import { randomBytes } from "node:crypto";
import { mkdirSync, rmdirSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { getUserDataPaths } from "../../config/folders.js";
import { throwDescribed } from "../../describe-fault.js";
import type { WalletLogin } from "../running-program.js";

export function createLogin(): WalletLogin {
  return { user: randomBytes(8).toString("hex"), password: randomBytes(24).toString("hex") };
}

/** Returns the file's path. The program reads the file once, when it starts. */
export function writeLoginFile({ user, password }: WalletLogin): string {
  const folder = path.join(getUserDataPaths().userData, "monero-login");
  // A crash may have left the folder behind, with unknown permissions.
  removeIfFree(folder);
  const file = path.join(folder, `${user}.conf`);
  try {
    mkdirSync(folder, { mode: 0o700, recursive: true });
    writeFileSync(file, `rpc-login=${user}:${password}\n`, { mode: 0o600, flag: "wx" });
  } catch (error) {
    throwDescribed(error);
  }
  return file;
}

export function removeLoginFile(file: string): void {
  removeIfFree(file);
  try {
    rmdirSync(path.dirname(file));
  } catch {
    // Another login file is still there, or the next program's already.
  }
}

/** Only its owner can read a login file, so one that another program holds may stay until the next start. */
function removeIfFree(target: string): void {
  try {
    // Retries only work with `recursive`, also for a single file.
    rmSync(target, { recursive: true, force: true, maxRetries: 4 });
  } catch (error) {
    console.warn("[monero] a login file can't be deleted:", (error as Error).message);
  }
}
