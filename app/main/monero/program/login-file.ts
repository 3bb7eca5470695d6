// The login reaches the wallet program in a file: other users of the machine can read a command line, and
// with the login they could pay.
import { randomBytes } from "node:crypto";
import { mkdirSync, rmdirSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { getUserDataPaths } from "../../config/config.js";
import type { WalletLogin } from "../running-program.js";

export function createLogin(): WalletLogin {
  return { user: randomBytes(8).toString("hex"), password: randomBytes(24).toString("hex") };
}

/** Answers the file's path. The program reads it once, at its start. */
export function writeLoginFile({ user, password }: WalletLogin): string {
  const folder = path.join(getUserDataPaths().userData, "monero-login");
  // A crash may have left one, with rights that nobody knows.
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { mode: 0o700, recursive: true });
  const file = path.join(folder, `${user}.conf`);
  writeFileSync(file, `rpc-login=${user}:${password}\n`, { mode: 0o600, flag: "wx" });
  return file;
}

export function removeLoginFile(file: string): void {
  rmSync(file, { force: true });
  try {
    rmdirSync(path.dirname(file));
  } catch {
    // The next program has its own there by now.
  }
}
