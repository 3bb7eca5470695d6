// Passes the login to the wallet program in a file: other users of the machine can read a command line, and
// could pay with the login.
import { randomBytes } from "node:crypto";
import { mkdirSync, rmdirSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { getUserDataPaths } from "../../config/config.js";
import type { WalletLogin } from "../running-program.js";

export function createLogin(): WalletLogin {
  return { user: randomBytes(8).toString("hex"), password: randomBytes(24).toString("hex") };
}

/** Returns the file's path. The program reads the file once, when it starts. */
export function writeLoginFile({ user, password }: WalletLogin): string {
  const folder = path.join(getUserDataPaths().userData, "monero-login");
  // A crash may have left the folder behind, with unknown permissions.
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { mode: 0o700, recursive: true });
  const file = path.join(folder, `${user}.conf`);
  writeFileSync(file, `rpc-login=${user}:${password}\n`, { mode: 0o600, flag: "wx" });
  return file;
}

export function removeLoginFile(file: string): void {
  // On Windows a virus scanner may hold the file for a moment, and `rmSync` only retries with `recursive`.
  rmSync(file, { force: true, recursive: true, maxRetries: 4 });
  try {
    rmdirSync(path.dirname(file));
  } catch {
    // The next program's login file is already there.
  }
}
