import { spawn } from "node:child_process";
import { once } from "node:events";
import { copyFileSync, existsSync, mkdirSync } from "node:fs";
import { rm } from "node:fs/promises";
import path from "node:path";
import { getConfig } from "../config/config.js";
import { getUserDataPaths } from "../config/folders.js";
import { describeRefusal } from "../wallet-program/blocked-program.js";
import { commandThatOutlives, environmentFor } from "../wallet-program/child-process.js";
import type { PasswordCheck } from "../wallets/encrypted-file.js";
import { canBeTypedIntoProgram, toProgramPassword } from "../wallets/validators.js";
import { verify } from "../wallets/wallet-session.js";
import { explainMissingProgram, resolveMoneroWalletRpcPath } from "./program/find-program.js";

interface Wallet {
  walletFile: string;
  password: string;
}

const TIMEOUT_MS = 60_000;
const COPY = "wallet";

let lastCheck: Promise<unknown> = Promise.resolve();

/** Runs the wallet program on a copy of the wallet's keys, one check after another. Each takes some seconds. */
export function checkPassword(wallet: Wallet): Promise<PasswordCheck> {
  const check = lastCheck.then(() => checkNow(wallet));
  lastCheck = check;
  return check;
}

/** Never throws. */
async function checkNow({ walletFile, password }: Wallet): Promise<PasswordCheck> {
  const keys = `${walletFile}.keys`;
  if (!canBeTypedIntoProgram(password)) return { status: "bad-password" };
  if (!existsSync(keys)) {
    return { status: "error", error: "Monero wallet not found (missing .keys file)" };
  }
  // On Windows, the keys of an open wallet can't be copied.
  if (verify({ walletFile, password }).ok) return { status: "verified" };
  const folder = path.join(getUserDataPaths().userData, "monero-check");
  try {
    // A crash may have left the folder behind.
    await deleteFolder(folder);
    mkdirSync(folder, { mode: 0o700, recursive: true });
    copyFileSync(keys, path.join(folder, `${COPY}.keys`));
    const printed = await openCopy(folder, password);
    if (printed.includes("Loaded wallet keys file")) return { status: "verified" };
    if (printed.includes("invalid password")) return { status: "bad-password" };
    return { status: "unverified", error: "Monero's wallet program couldn't check the password." };
  } catch (error) {
    return { status: "unverified", error: (error as Error).message };
  } finally {
    await deleteFolder(folder).catch((error: Error) =>
      console.warn("[monero] a copy of a wallet's keys can't be deleted:", error.message),
    );
  }
}

/** Returns what the program prints. */
async function openCopy(folder: string, password: string): Promise<string> {
  const program = resolveMoneroWalletRpcPath(getConfig().monero.walletRpcExePath.trim());
  if (!program) throw new Error(explainMissingProgram());
  const args = [
    `--wallet-file=${COPY}`,
    // Other users of the machine can read a command line.
    "--prompt-for-password",
    "--offline",
    // The program refuses this address, but only after it has opened the wallet. So it ends by itself, and never
    // takes any calls.
    "--rpc-bind-ip=0.0.0.0",
    "--rpc-bind-port=0",
    "--log-level=0",
    "--log-file=log",
    "--shared-ringdb-dir=rings",
  ];
  try {
    const child = spawn(...commandThatOutlives(program, args, { saves: false }), {
      cwd: folder,
      env: environmentFor(program),
      stdio: ["pipe", "pipe", "ignore"],
      windowsHide: true,
      timeout: TIMEOUT_MS,
      killSignal: "SIGKILL",
    });
    let printed = "";
    child.stdout.setEncoding("utf8").on("data", (text: string) => (printed += text));
    // A program that ends early leaves its input unread.
    child.stdin.on("error", () => {});
    child.stdin.end(`${toProgramPassword(password)}\n`);
    await once(child, "close");
    return printed;
  } catch (error) {
    throw describeRefusal(error, program);
  }
}

function deleteFolder(folder: string): Promise<void> {
  return rm(folder, { recursive: true, force: true, maxRetries: 4 });
}
