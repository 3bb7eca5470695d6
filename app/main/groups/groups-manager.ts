// The wallet group that is unlocked now, of which there is at most one. Its wallets' passwords lie in the
// session vault meanwhile, from where the pages open each wallet without asking.
import { existsSync, rmSync, statSync } from "node:fs";
import path from "node:path";
import { WRONG_PASSWORD_CODE } from "../../contract/error-marks.js";
import { type Chain, isChain, NETWORKS } from "../../contract/networks.js";
import type {
  GroupListEntry,
  GroupRefusal,
  GroupStatus,
  MemberTarget,
  MemberWallet,
  OwnPasswordCheck,
} from "../../contract/records/groups.js";
import { moveFile } from "../../shell/index.js";
import {
  createFileKey,
  forgetKey,
  isKeyOf,
  type PasswordCheck,
  resolveFile,
} from "../wallets/encrypted-file.js";
import type { createSessionVault } from "../wallets/session-vault.js";
import {
  GROUP_FILE,
  type GroupMember,
  listGroupFiles,
  MAX_PASSWORD_LENGTH,
  openGroupFile,
  readGroup,
  requireGroupFileInside,
  saveGroupFile,
} from "./group-file.js";
import { describe, findMember, type GroupSession } from "./group-session.js";
import { findMovedWallets, passOnMovedWallet } from "./moved-wallets.js";
import {
  attempt,
  badPassword,
  DUPLICATE,
  nameTaken,
  NO_SESSION,
  NOT_MEMBER,
  refuse,
} from "./refusals.js";

export interface GroupsManagerOptions {
  getGroupsDir: () => string;
  getWalletsDir: (chain: Chain) => string;
  vault: Pick<ReturnType<typeof createSessionVault>, "cache" | "take" | "evict" | "clear">;
  /** Asks the wallet itself, which may take a minute. */
  checkPassword: (wallet: MemberWallet) => Promise<PasswordCheck>;
}

/** No operation fails: each answers why it changed nothing. */
export function createGroupsManager(options: GroupsManagerOptions) {
  const { getGroupsDir, getWalletsDir, vault, checkPassword } = options;
  let session: GroupSession | null = null;

  /** The only place where a group begins or ends, so that two are never in memory together. */
  function installSession(next: GroupSession | null): void {
    if (session && session.key !== next?.key) forgetKey(session.key);
    session = next;
    // Afterwards, because the vault asks whether a group is unlocked.
    vault.clear();
    for (const member of next?.members ?? []) vault.cache(member);
  }

  /** The file first: what the disk refused never counts as done. */
  function save(
    group: GroupSession,
    change: Partial<Pick<GroupSession, "name" | "members">>,
  ): void {
    const { name, members } = { ...group, ...change };
    saveGroupFile(group.file, { name, members }, group.key);
    Object.assign(group, { name: name.trim(), members });
  }

  function status(): GroupStatus {
    return session ? describe(session) : { ok: true, active: false };
  }

  function list(): { ok: true; groups: GroupListEntry[] } {
    const groups = listGroupFiles(getGroupsDir()).map((group) =>
      group.file === session?.file
        ? // It is whole in memory, and its next change writes the file anew.
          { ...group, name: session.name, fault: undefined, active: true }
        : { ...group, active: false },
    );
    return { ok: true, groups };
  }

  function create({ name, password }: { name: string; password: string }) {
    return attempt(() => {
      if (!isPassword(password)) return badPassword("Master");
      const file = resolveFile(GROUP_FILE, getGroupsDir(), name);
      if (existsSync(file)) return nameTaken();
      const key = createFileKey(password);
      const group = { file, name: name.trim(), key, members: [] };
      try {
        save(group, {});
      } catch (error) {
        forgetKey(key);
        throw error;
      }
      installSession(group);
      return status();
    });
  }

  function open(file: string, password: string): GroupSession {
    const { members, ...group } = openGroupFile(file, password);
    return { file, ...group, members: findMovedWallets(members, getWalletsDir) };
  }

  const listLockedGroups = () =>
    listGroupFiles(getGroupsDir())
      .map(({ file }) => file)
      .filter((file) => file !== session?.file);

  /** The groups with this master password. The caller forgets the key of each that it doesn't use. */
  function* openAll(files: readonly string[], password: string): Generator<GroupSession> {
    for (const file of files) {
      const group = attempt(() => open(file, password));
      // A damaged file must not keep the others closed.
      if (!("reason" in group)) yield group;
    }
  }

  async function begin(group: GroupSession): Promise<GroupStatus> {
    installSession(group);
    for (const member of group.members.filter(({ saved }) => saved)) {
      const check = checkMoved(group, member);
      // A wallet program takes seconds. Meanwhile its wallets can be opened, which tells the same.
      if (!NETWORKS[member.chain].hasWalletProgram) await check;
    }
    return status();
  }

  async function checkMoved(group: GroupSession, member: GroupMember): Promise<void> {
    const check = await checkPassword(member);
    // The user may have opened the wallet meanwhile, or locked the group.
    if (session !== group || !group.members.includes(member)) return;
    if (check.status === "verified") updateMember(member);
    if (check.status !== "bad-password") return;
    vault.evict(member);
    refuseMoved(member);
    const next = findMember(group, member);
    if (next) await checkMoved(group, next);
  }

  /** Called when the group's password doesn't open a wallet. One that was found by its name isn't the group's then. */
  function refuseMoved(target: MemberTarget): void {
    const member = session && findMember(session, target);
    if (!member?.saved) return;
    session!.members = passOnMovedWallet(session!.members, member, getWalletsDir);
    const next = findMember(session!, target);
    if (next) vault.cache(next);
  }

  async function unlock({ file: given, password }: { file: string; password: string }) {
    const group = attempt(() => open(requireGroupFileInside(getGroupsDir(), given), password));
    return "reason" in group ? group : begin(group);
  }

  /**
   * Prefers a group that the wallet is in, and among others the one used last. An unlocked group gives way only to
   * one that the wallet is in.
   */
  async function unlockFor({ password, ...target }: MemberWallet, lastFile: string) {
    // Kept passwords come here too, and an automatic unlock needn't wait for the search.
    const member = session && findMember(session, target);
    if (member?.password === password) return refuse("active", "A group is unlocked already");
    // After an attempt that another reason than the password has stopped.
    if (findMemberPassword({ password, ...target })) return status();
    const group = attempt(() => {
      const files = listLockedGroups();
      files.sort((one, other) => Number(other === lastFile) - Number(one === lastFile));
      let found: GroupSession | undefined;
      for (const group of openAll(files, password)) {
        if (findMember(group, target)) {
          if (found) forgetKey(found.key);
          found = group;
          break;
        }
        if (found || session) forgetKey(group.key);
        else found = group;
      }
      return found ?? refuse(WRONG_PASSWORD_CODE);
    });
    return "reason" in group ? group : begin(group);
  }

  function lock(): { ok: true } {
    installSession(null);
    return { ok: true };
  }

  async function addMember(wallet: MemberWallet) {
    const group = session;
    if (!group) return NO_SESSION;
    const { chain, password } = wallet;
    if (!isChain(chain)) return refuse("bad-chain", "Unknown chain");
    if (!isPath(wallet.walletFile)) return refuse("bad-file", "Missing wallet file");
    if (!isPassword(password)) return badPassword("Wallet");
    const walletFile = path.resolve(wallet.walletFile.trim());
    const target = { chain, walletFile };
    if (findMember(group, target)) return DUPLICATE;

    const check = isProven({ ...target, password })
      ? ({ status: "verified" } as const)
      : await checkPassword({ ...target, password });
    if (check.status === "bad-password") {
      return refuse(WRONG_PASSWORD_CODE, "That is not this wallet's password");
    }
    if (check.status === "error") return refuse("verify-failed", check.error);
    // The user may have gone on while the wallet was asked.
    if (session !== group) return NO_SESSION;
    if (findMember(group, target)) return DUPLICATE;

    return attempt(() => {
      const verified = check.status === "verified";
      const member = { ...target, password, verified, addedAt: Date.now() };
      save(group, { members: [...group.members, member] });
      vault.cache(member);
      const verifyNote = check.status === "unverified" ? check.error : undefined;
      return { ...describe(group), ...(verifyNote && { verifyNote }) };
    });
  }

  /** Whether this very wallet was opened with the password in this run. */
  function isProven({ password, ...target }: MemberWallet): boolean {
    const known = vault.take(target);
    return known.ok && known.exact && known.password === password;
  }

  /** Called after every unlock, with the password that has just opened the wallet. */
  function updateMember({
    password,
    ...target
  }: MemberWallet): GroupRefusal | { ok: true; updated: boolean } {
    const group = session;
    if (!group) return refuse("no-session");
    if (!isChain(target.chain) || !isPath(target.walletFile)) return refuse("bad-target");
    if (!isPassword(password)) return refuse("invalid-password");
    const member = findMember(group, target);
    if (!member) return refuse("not-member");
    const isKnown = member.password === password;
    if (member.verified && isKnown) return { ok: true as const, updated: false };
    if (member.saved && !isKnown) {
      refuseMoved(member);
      return updateMember({ password, ...target });
    }
    return attempt(() => {
      const updated = { ...member, password, verified: true, saved: undefined };
      save(group, { members: group.members.map((each) => (each === member ? updated : each)) });
      vault.cache(updated);
      return { ok: true as const, updated: true };
    });
  }

  /**
   * The wallet's own password as the unlocked group knows it, in return for the master password. The key in
   * memory decides, because the group's file may have been replaced since.
   */
  function findMemberPassword({ password, ...target }: MemberWallet): string | undefined {
    const member = session && findMember(session, target);
    return member && isKeyOf(session!.key, password) ? member.password : undefined;
  }

  /**
   * What the groups with this master password have as the wallet's own one. The wallet may have been opened by a
   * group that has given way to another since.
   */
  function* findOwnPasswords({ password, ...target }: MemberWallet): Generator<string> {
    const known = findMemberPassword({ password, ...target });
    if (known !== undefined) yield known;
    const files = attempt(listLockedGroups);
    if ("reason" in files) return;
    for (const group of openAll(files, password)) {
      forgetKey(group.key);
      const member = findMember(group, target);
      if (member) yield member.password;
    }
  }

  /**
   * Before a wallet leaves the group: tells whether the user has the password that opens it from then on. The
   * master password shows it to them.
   */
  async function checkOwnPassword(typed: MemberWallet): Promise<OwnPasswordCheck | GroupRefusal> {
    const group = session;
    if (!group) return NO_SESSION;
    const member = findMember(group, typed);
    if (!member) return NOT_MEMBER;
    const known = findMemberPassword(typed);
    const opens = await opensMember(member, known ?? typed.password);
    // A group that was locked meanwhile tells nothing any more.
    if (session !== group) return NO_SESSION;
    const isNews = known !== undefined && known !== typed.password;
    return { ok: true, opens, ...(isNews && { ownPassword: known }) };
  }

  /** Null where the wallet can't be asked and the group's password has never opened it. */
  async function opensMember(member: GroupMember, password: string): Promise<boolean | null> {
    const { chain, walletFile, verified } = member;
    const { status } = await checkPassword({ chain, walletFile, password });
    if (status === "verified") return true;
    if (status === "bad-password") return false;
    return verified ? isSamePassword(member.password, password) : null;
  }

  function removeMember(target: MemberTarget) {
    const group = session;
    if (!group) return NO_SESSION;
    const member = isPath(target.walletFile) && findMember(group, target);
    if (!member) return NOT_MEMBER;
    return attempt(() => {
      save(group, { members: group.members.filter((each) => each !== member) });
      vault.evict(member);
      return status();
    });
  }

  function rename({ name }: { name: string }) {
    const group = session;
    if (!group) return NO_SESSION;
    return attempt(() => {
      const previous = group.file;
      const next = resolveFile(GROUP_FILE, getGroupsDir(), name);
      // Where letter case makes no difference, a name that changes only that is the file's own.
      if (existsSync(next) && !isSameFile(previous, next)) return nameTaken();
      moveFile(previous, next);
      group.file = next;
      try {
        save(group, { name });
      } catch (error) {
        moveFile(next, previous);
        group.file = previous;
        throw error;
      }
      return status();
    });
  }

  function changePassword(passwords: { currentPassword: string; newPassword: string }) {
    const group = session;
    if (!group) return NO_SESSION;
    return attempt(() => {
      if (!isPassword(passwords.newPassword)) return badPassword("Master");
      // The group may have been left unlocked for anyone at the keyboard.
      if (!isKeyOf(group.key, passwords.currentPassword)) return refuse(WRONG_PASSWORD_CODE);
      const previous = group.key;
      const key = createFileKey(passwords.newPassword);
      try {
        saveGroupFile(group.file, group, key);
      } catch (error) {
        forgetKey(key);
        throw error;
      }
      group.key = key;
      forgetKey(previous);
      return status();
    });
  }

  /** The unlocked group needs no password, and a damaged one has none. */
  function deleteGroup({ file: given, password }: { file: string; password?: string }) {
    return attempt(() => {
      const file = requireGroupFileInside(getGroupsDir(), given);
      const isActive = file === session?.file;
      const isDamaged = readGroup(file)?.fault === "damaged";
      if (!isActive && !isDamaged) {
        // It was locked, or its file repaired, since the user began.
        if (!password) return NO_SESSION;
        forgetKey(openGroupFile(file, password).key);
      }
      rmSync(file, { force: true });
      if (isActive) installSession(null);
      return { ok: true as const };
    });
  }

  return {
    hasActiveSession: () => session !== null,
    activeFile: () => session?.file,
    isActiveMember: (target: MemberTarget) =>
      session !== null && findMember(session, target) !== undefined,
    list,
    status,
    create,
    unlock,
    unlockFor,
    lock,
    addMember,
    updateMember,
    refuseMoved,
    findOwnPasswords,
    checkOwnPassword,
    removeMember,
    rename,
    changePassword,
    delete: deleteGroup,
  };
}

function isPassword(value: unknown): value is string {
  return typeof value === "string" && value.length >= 1 && value.length <= MAX_PASSWORD_LENGTH;
}

/** Takes as long as opening a file would, so that guessing is no faster here. */
function isSamePassword(known: string, typed: string): boolean {
  const key = createFileKey(known);
  try {
    return isKeyOf(key, typed);
  } finally {
    forgetKey(key);
  }
}

function isPath(value: unknown): value is string {
  return typeof value === "string" && value.trim() !== "";
}

function isSameFile(one: string, other: string): boolean {
  const [first, second] = [one, other].map((file) => statSync(file, { bigint: true }));
  return first!.ino === second!.ino && first!.dev === second!.dev;
}
