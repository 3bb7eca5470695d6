// Checks values before they reach a wallet program's command line, its input or a file name.
import { NO_PASSWORD } from "../../contract/typed-password.js";
import { isRpcPort } from "../config/setting-readers.js";

const MAX_PASSWORD_LENGTH = 1024;
const MAX_MONERO_NAME_LENGTH = 120;
const LOOPBACK_BIND_IPS: ReadonlySet<string> = new Set(["127.0.0.1", "::1"]);

export function validatePasswordForSimplewallet(
  password: unknown,
  label = "password",
): asserts password is string {
  if (typeof password !== "string" || !password) throw new Error(`Missing ${label}`);
  if (password.length > MAX_PASSWORD_LENGTH) {
    throw new Error(`${label} too long (max ${MAX_PASSWORD_LENGTH} characters)`);
  }
  if (password === NO_PASSWORD) return;
  // The program reads its input line by line.
  if (/[\0\r\n]/.test(password)) {
    throw new Error(`${label} contains an unsupported control character`);
  }
}

/** Returns the password as a wallet program expects it. */
export function toProgramPassword(password: string): string {
  return password === NO_PASSWORD ? "" : password;
}

export function canBeTypedIntoProgram(password: string): boolean {
  try {
    validatePasswordForSimplewallet(password);
    return true;
  } catch {
    return false;
  }
}

/** Returns the address without surrounding blanks. */
export function validateLoopbackBindIp(ip: unknown, label = "The wallet RPC address"): string {
  const address = toTrimmedText(ip);
  if (LOOPBACK_BIND_IPS.has(address)) return address;
  throw new Error(
    `${label} must be a loopback address (127.0.0.1 or ::1); got "${address}". ` +
      "Binding the wallet RPC to a non-loopback interface would expose it to the network.",
  );
}

export function validateRpcPort(port: unknown): number {
  if (isRpcPort(port)) return port;
  throw new Error("The wallet RPC port must be a whole number from 1 to 65535.");
}

/** Returns the name without surrounding blanks. */
export function validateMoneroWalletName(filename: unknown): string {
  const name = toTrimmedText(filename);
  if (!name) throw new Error("Missing wallet filename");
  if (name.length > MAX_MONERO_NAME_LENGTH) throw new Error("Wallet filename too long");
  if (/[\\/:\0\r\n]/.test(name) || name === "." || name === "..") {
    throw new Error("Wallet filename contains unsupported characters");
  }
  return name;
}

function toTrimmedText(value: unknown): string {
  return String((value as string | undefined) ?? "").trim();
}
