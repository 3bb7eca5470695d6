import { createHash } from "node:crypto";
import { statSync } from "node:fs";
import path from "node:path";
import type { MemberTarget } from "../../bridge/records/groups.js";

/** One identity for every way to write the path of a wallet file. */
export function normalizeWalletPath(walletFile: string, platform = process.platform): string {
  const resolved = path.resolve(walletFile);
  return platform === "win32" ? resolved.toLowerCase() : resolved;
}

/** The same for a wallet of any network. */
export function walletIdentity(
  { chain, walletFile }: MemberTarget,
  platform = process.platform,
): string {
  return `${chain}:${normalizeWalletPath(walletFile, platform)}`;
}

/** Whether nothing is left of a wallet. A file that can't be looked at is no proof of that. */
export function isWalletMissing(walletFile: string): boolean {
  // A Monero wallet can be restored from its keys file alone, also where its first save was cut off.
  return ["", ".keys", ".keys.new"].every((ending) => isMissing(walletFile + ending));
}

function isMissing(file: string): boolean {
  try {
    statSync(file);
    return false;
  } catch (error) {
    return ["ENOENT", "ENOTDIR"].includes((error as NodeJS.ErrnoException).code ?? "");
  }
}

/** Names a wallet in a page's storage without showing its path. */
export function walletKeyHash(walletFile: string): string {
  return createHash("sha256").update(normalizeWalletPath(walletFile)).digest("hex").slice(0, 16);
}
