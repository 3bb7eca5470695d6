import { createHash } from "node:crypto";
import { statSync } from "node:fs";
import path from "node:path";
import { NETWORKS } from "../contract/networks.js";
import type { MemberTarget } from "../contract/records/groups.js";
import { isSameFile } from "./same-file.js";
import { isSilent, mayExist } from "./silent-drives.js";

/** One identity for every way to write the path of a wallet file. */
export function normalizeWalletPath(walletFile: string, platform = process.platform): string {
  const isWindows = platform === "win32";
  const resolved = (isWindows ? path.win32 : path.posix).resolve(walletFile);
  return isWindows ? resolved.toLowerCase() : resolved;
}

/** Whether both paths lead to one wallet, perhaps through a link. */
export function isSameWallet(one: string, other: string): boolean {
  if (normalizeWalletPath(one) === normalizeWalletPath(other)) return true;
  if (isSilent(one) || isSilent(other)) return false;
  try {
    return isSameFile(one, other);
  } catch {
    return false;
  }
}

/** The identity of a wallet of any network. */
export function walletIdentity(
  { chain, walletFile }: MemberTarget,
  platform = process.platform,
): string {
  return `${chain}:${normalizeWalletPath(walletFile, platform)}`;
}

/** The file's name without the ending of its network's wallet files. */
export function walletNameOf({ chain, walletFile }: MemberTarget): string {
  const { walletFileEnding } = NETWORKS[chain];
  const name = path.basename(walletFile);
  const hasEnding = name.toLowerCase().endsWith(walletFileEnding);
  return hasEnding ? name.slice(0, name.length - walletFileEnding.length) : name;
}

/** A Monero wallet can be restored from its keys file alone, even if its first save was interrupted. */
const FILE_ENDINGS = ["", ".keys", ".keys.new"];

/** True when no file of the wallet is left. A file that can't be accessed may still exist. */
export function isWalletMissing(walletFile: string): boolean {
  return FILE_ENDINGS.every((ending) => isMissing(walletFile + ending));
}

/** False also if the wallet's folder is missing, which may be on a drive that isn't connected. */
export function isWalletDeleted(walletFile: string): boolean {
  return isWalletMissing(walletFile) && !isMissing(path.dirname(walletFile));
}

/**
 * False also for a wallet that can't be accessed, like one in another user's folder. True on a silent drive, which may
 * only be asleep: otherwise another wallet of the same name could take the place of this one.
 */
export function isWalletInReach(walletFile: string): boolean {
  return FILE_ENDINGS.some((ending) => mayExist(walletFile + ending));
}

function isMissing(file: string): boolean {
  if (isSilent(file)) return false;
  try {
    statSync(file);
    return false;
  } catch (error) {
    return ["ENOENT", "ENOTDIR"].includes((error as NodeJS.ErrnoException).code ?? "");
  }
}

/** Names a wallet in a page's storage without showing its path. */
export function walletKeyHash(walletFile: string): string {
  return hashWalletPath(normalizeWalletPath(walletFile));
}

/** The same for a path that is already normalized, perhaps by the rules of another system. */
export function hashWalletPath(normalized: string): string {
  return createHash("sha256").update(normalized).digest("hex").slice(0, 16);
}
