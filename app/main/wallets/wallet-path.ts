import { createHash } from "node:crypto";
import path from "node:path";

/** One identity for every way to write the path of a wallet file. */
export function normalizeWalletPath(walletFile: string, platform = process.platform): string {
  const resolved = path.resolve(walletFile);
  return platform === "win32" ? resolved.toLowerCase() : resolved;
}

/** Names a wallet in a page's storage without showing its path. */
export function walletKeyHash(walletFile: string): string {
  return createHash("sha256").update(normalizeWalletPath(walletFile)).digest("hex").slice(0, 16);
}
