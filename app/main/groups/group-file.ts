// The file of a wallet group: its wallets with their passwords, encrypted with the group's master password.
// Nowhere else does a wallet's password reach the disk.
import { readdirSync } from "node:fs";
import path from "node:path";
import { type Chain, isChain } from "../../bridge/networks.js";
import {
  type FileKey,
  type FileKind,
  type FileLabel,
  isFileOf,
  openEncryptedFile,
  readFileLabel,
  saveEncryptedFile,
  WalletStoreError,
} from "../wallets/encrypted-file.js";

export const GROUP_FILE: FileKind = {
  format: "qwgroup",
  extension: ".qwgroup",
  noun: "group",
  title: "group",
  passwordName: "master password",
  isLabelled: true,
};

export const MAX_PASSWORD_LENGTH = 1024;

export interface GroupMember {
  chain: Chain;
  walletFile: string;
  password: string;
  /** False until the password has opened the wallet once. */
  verified: boolean;
  /** In epoch milliseconds. */
  addedAt: number;
  /**
   * What the group's file says of a wallet that was found in another place. It stays there until the password has
   * opened the wallet in the new one.
   */
  saved?: GroupMember;
}

/** The key is the caller's, to be forgotten when the group is locked. */
export function openGroupFile(
  file: string,
  password: string,
): { name: string; members: GroupMember[]; key: FileKey } {
  const { content, key, label } = openEncryptedFile(GROUP_FILE, file, password);
  const { members } = content as { members?: GroupMember[] };
  return { name: label!.name, members: (members ?? []).filter(isMember), key };
}

/** With the key of an unlocked group it takes no longer than the disk does. */
export function saveGroupFile(
  file: string,
  { name, members }: { name: string; members: readonly GroupMember[] },
  password: string | FileKey,
): void {
  const content = { members: members.map((member) => member.saved ?? member) };
  saveEncryptedFile(GROUP_FILE, file, content, password, name.trim());
}

/** The groups of a folder by their files' names, without those whose label can't be read. */
export function listGroupFiles(folder: string): { file: string; label: FileLabel }[] {
  return readNames(folder).flatMap((name) => {
    const file = path.join(folder, name);
    const label = readFileLabel(GROUP_FILE, file);
    return label ? [{ file, label }] : [];
  });
}

/** Nothing but a group's own file may ever be unlocked as one, or deleted. */
export function requireGroupFileInside(folder: string, file: unknown): string {
  const resolved = typeof file === "string" ? path.resolve(file) : "";
  if (isFileOf(GROUP_FILE, resolved) && path.dirname(resolved) === path.resolve(folder)) {
    return resolved;
  }
  throw new WalletStoreError("bad-file", "Not a group file inside the groups directory");
}

function readNames(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
      .filter((entry) => entry.isFile() && isFileOf(GROUP_FILE, entry.name))
      .map(({ name }) => name)
      .sort((a, b) => a.localeCompare(b));
  } catch (error) {
    // Without a group there is no folder. In one that can't be read there may be some.
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return [];
    throw error;
  }
}

/** A later version may know more networks. */
function isMember({ chain, walletFile, password }: GroupMember): boolean {
  return isChain(chain) && Boolean(walletFile) && Boolean(password);
}
