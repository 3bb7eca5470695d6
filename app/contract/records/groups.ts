import type { Chain } from "../networks.js";

/** A wallet of an unlocked group, without its password. */
export interface GroupMemberView {
  chain: Chain;
  walletFile: string;
  /** False until the stored password has opened the wallet once. */
  verified: boolean;
  addedAt: number;
  /** Whether the wallet's file is there. */
  exists: boolean;
  /** The file now holds another wallet, which the group's password doesn't open. */
  isReplaced?: boolean;
}

/** The one unlocked group. */
export interface ActiveGroup {
  ok: true;
  active: true;
  /** The path of the group's own file. */
  file: string;
  name: string;
  /** In the order in which they were added. */
  members: GroupMemberView[];
}

export type GroupStatus = ActiveGroup | { ok: true; active: false };

/** Why nothing was changed: `reason` is for the caller, `message` a sentence for the user. */
export interface GroupRefusal {
  ok: false;
  reason: string;
  message?: string;
}

export interface GroupDeletion {
  ok: true;
  /** The new path of the file of a group that was locked. */
  keptAs?: string;
}

/** What a group's file tells without its password. */
export interface GroupListEntry {
  file: string;
  /** The file's own name when there is a fault. */
  name: string;
  /** Unknown when there is a fault. */
  updatedAt?: number;
  active: boolean;
  fault?: GroupFault;
}

/**
 * Why no password opens a group. "unreadable": the disk or the system refuses the file, which may be intact.
 * "newer": a newer version of the application has written it.
 */
export type GroupFault = "damaged" | "unreadable" | "newer";

export interface MemberTarget {
  chain: Chain;
  walletFile: string;
}

/** A wallet with its own password. */
export interface MemberWallet extends MemberTarget {
  password: string;
}

/** Whether the user could open a wallet without its group. */
export interface OwnPasswordCheck {
  ok: true;
  /** Null when it can't be checked now. */
  opens: boolean | null;
  /** Given in return for the master password. `opens` is then about this password. */
  ownPassword?: string;
  /** The wallet's own password is the master password. */
  isMasterPassword?: true;
}

export interface GroupPasswordChange extends ActiveGroup {
  /** The wallets that have the old master password as their own. */
  stillOpened: MemberTarget[];
}
