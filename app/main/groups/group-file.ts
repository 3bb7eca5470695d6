// The file of a wallet group: its wallets with their passwords, encrypted with the group's master password.
// Wallet passwords are saved nowhere else.
import { readdirSync } from "node:fs";
import path from "node:path";
import { compareNames } from "../../contract/compare-names.js";
import { DAMAGED_FILE_CODE } from "../../contract/error-marks.js";
import { type Chain, isChain } from "../../contract/networks.js";
import type { GroupFault, GroupListEntry } from "../../contract/records/groups.js";
import {
  type FileKey,
  type FileKind,
  isFileOf,
  openWithTypedPassword,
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
  rescue:
    "If you may still need this group, first write down the passwords of its wallets. You can see them when you remove a wallet from the group.",
};

export const MAX_PASSWORD_LENGTH = 1024;

/** Keyed by error code. Any other code means that the system doesn't let the wallet read the file. */
const FAULTS: Partial<Record<string, GroupFault>> = {
  [DAMAGED_FILE_CODE]: "damaged",
  "bad-version": "newer",
};

export interface GroupMember {
  chain: Chain;
  walletFile: string;
  password: string;
  /** False until the password has opened the wallet once. */
  verified: boolean;
  /** In epoch milliseconds. */
  addedAt: number;
  /** Each has opened the wallet that had this file before, which may still exist under another name. */
  earlierPasswords?: string[];
  /**
   * What the group's file says about a wallet that was found in another place. That stays in the file until the
   * password has opened the wallet in its new place. Null if the file says nothing about the wallet yet.
   */
  saved?: GroupMember | null;
}

/** What a group's file holds. */
export interface GroupContent {
  name: string;
  members: readonly GroupMember[];
  /**
   * Wallets that a later version has added, for example on a network that this one doesn't know. They aren't shown,
   * but stay in the file, which has their only passwords.
   */
  unknownMembers: readonly unknown[];
}

/** The caller owns the key and must forget it when the group is locked. */
export function openGroupFile(file: string, password: string): GroupContent & { key: FileKey } {
  const { content, key, label } = openWithTypedPassword(GROUP_FILE, file, password);
  const { members = [] } = content as { members?: GroupMember[] };
  return {
    name: label!.name,
    members: members.filter(isMember),
    unknownMembers: members.filter((member) => !isMember(member)),
    key,
  };
}

/** The key of an unlocked group saves the slow derivation from the password. */
export function saveGroupFile(
  file: string,
  { name, members, unknownMembers }: GroupContent,
  password: string | FileKey,
): void {
  const saved = members.flatMap((member) => savedForm(member) ?? []);
  const content = { members: [...saved, ...unknownMembers] };
  saveEncryptedFile(GROUP_FILE, file, content, password, name.trim());
}

/** A member as the group's file has it; null if it doesn't. */
export function savedForm(member: GroupMember): GroupMember | null {
  return member.saved === undefined ? member : member.saved;
}

type ListedGroup = Omit<GroupListEntry, "active">;

/** The groups in a folder, sorted by name. */
export function listGroupFiles(folder: string): ListedGroup[] {
  return readNames(folder)
    .map((name) => readGroup(path.join(folder, name)))
    .filter((group) => group !== null)
    .sort((a, b) => compareNames(a.name, b.name));
}

/** Throws for anything but a group's own file, so that nothing else is ever unlocked as a group or deleted. */
export function requireGroupFileInside(folder: string, file: unknown): string {
  const resolved = typeof file === "string" ? path.resolve(file) : "";
  if (isFileOf(GROUP_FILE, resolved) && path.dirname(resolved) === path.resolve(folder)) {
    return resolved;
  }
  throw new WalletStoreError("bad-file", "Not a group file inside the groups directory");
}

/** Null if the file doesn't exist. */
function readGroup(file: string): ListedGroup | null {
  try {
    return { file, ...readFileLabel(GROUP_FILE, file) };
  } catch (error) {
    const { code } = error as Partial<WalletStoreError>;
    if (code === "not-found") return null;
    const name = path.basename(file).slice(0, -GROUP_FILE.extension.length);
    return { file, name, fault: FAULTS[code!] ?? "unreadable" };
  }
}

function readNames(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
      .filter((entry) => entry.isFile() && isFileOf(GROUP_FILE, entry.name))
      .map(({ name }) => name);
  } catch (error) {
    // There is no folder before the first group. One that can't be read may contain groups.
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return [];
    throw error;
  }
}

function isMember({ chain, walletFile, password }: GroupMember): boolean {
  return isChain(chain) && Boolean(walletFile) && Boolean(password);
}
