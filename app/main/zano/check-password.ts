import { existsSync } from "node:fs";
import { getConfig } from "../config/config.js";
import { refuseSilent } from "../silent-drives.js";
import type { PasswordCheck } from "../wallets/encrypted-file.js";
import { canBeTypedIntoProgram } from "../wallets/validators.js";
import { oneShotFailure, runExclusiveOneShot, runWalletCommand } from "./one-shot.js";

/** Runs the wallet program separately, beside the wallet that may be open. It can take a minute. */
export async function checkPassword({
  walletFile,
  password,
}: {
  walletFile: string;
  password: string;
}): Promise<PasswordCheck> {
  if (!canBeTypedIntoProgram(password)) return { status: "bad-password" };
  try {
    refuseSilent(walletFile);
    if (!existsSync(walletFile)) throw new Error("Wallet file not found");
  } catch (error) {
    return { status: "error", error: (error as Error).message };
  }
  try {
    const result = await runExclusiveOneShot(() =>
      runWalletCommand({
        walletFile,
        daemonAddress: getConfig().daemonAddress,
        command: "viewkey",
        stdinLines: [password, password],
      }),
    );
    if (result.code === 0) return { status: "verified" };
    // Tests the raw output: messages have the password redacted, and it may be one of these words.
    if (/invalid password/i.test(result.printed)) return { status: "bad-password" };
    return { status: "unverified", error: oneShotFailure("The password check", result).message };
  } catch (error) {
    return { status: "unverified", error: (error as Error).message };
  }
}
