// A wallet that exists for a few seconds, while another one is being made.
import { rmSync } from "node:fs";
import { moneroWalletPathForName } from "./wallet-files.js";

/** Users can't give this name to one of their wallets. */
export const TEMPORARY_NAME = ".temporary";

/** Call this before opening a wallet, too: a crash may have left the files, which contain a wallet's keys. */
export function deleteTemporaryWallet(): void {
  const file = moneroWalletPathForName(TEMPORARY_NAME);
  for (const ending of ["", ".new", ".keys", ".keys.new"]) {
    rmSync(file + ending, { force: true });
  }
}
