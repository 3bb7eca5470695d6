// A group stores the full paths of its wallets. These lead nowhere once the wallets were copied to another computer
// or another user, or a folder above them was renamed.
import path from "node:path";
import type { Chain } from "../../contract/networks.js";
import type { MemberTarget, MemberWallet } from "../../contract/records/groups.js";
import { getWalletsDir } from "../config/folders.js";
import { findMovedFile } from "../earlier-data/moved-folder.js";
import { isWalletInReach, walletIdentity } from "../wallet-path.js";
import type { PasswordCheck } from "../wallets/encrypted-file.js";
import type { GroupMember } from "./group-file.js";

/**
 * Finds the wallets that moved with the application's data, and then looks for each missing one in the folder of its
 * network. A file of the same name there may still be another wallet, which only the group's password can tell.
 */
export function findMovedWallets(members: readonly GroupMember[]): GroupMember[] {
  const followed = findEach(members, ({ walletFile }) => findMovedFile(walletFile));
  return findEach(followed, findByName);
}

function findEach(
  members: readonly GroupMember[],
  find: (member: GroupMember) => string,
): GroupMember[] {
  const taken = new Set(members.map((member) => walletIdentity(member)));
  return members.map((member) => {
    const walletFile = find(member);
    const found = { ...member, walletFile, verified: false, saved: member };
    const place = walletIdentity(found);
    if (taken.has(place) || !isWalletInReach(walletFile)) return member;
    taken.add(place);
    return found;
  });
}

function findByName({ chain, walletFile }: GroupMember): string {
  if (isWalletInReach(walletFile)) return walletFile;
  // The path may come from Windows, whose rules also split the paths of other systems.
  return path.join(getWalletsDir(chain), path.win32.basename(walletFile));
}

/** The passwords of the network's wallets that aren't in their place any more, or have left it to another wallet. */
export function listLostPasswords(members: readonly GroupMember[], chain: Chain): string[] {
  const own = members.filter((member) => member.chain === chain);
  const missing = own.filter(({ walletFile }) => !isWalletInReach(walletFile));
  const earlier = own.flatMap(({ earlierPasswords = [] }) => earlierPasswords);
  return [...new Set([...missing.map(({ password }) => password), ...earlier])];
}

/**
 * Returns the wallet as a new member if one of these passwords may open it. The missing wallet stays in the group, since
 * another one may have the same password.
 */
export async function findRenamedWallet(
  passwords: readonly string[],
  { chain, walletFile }: MemberTarget,
  checkPassword: (wallet: MemberWallet) => Promise<PasswordCheck>,
): Promise<GroupMember | null> {
  for (const password of passwords) {
    const { status } = await checkPassword({ chain, walletFile, password });
    const mayOpen = status === "verified" || status === "unverified";
    if (mayOpen) {
      return { chain, walletFile, password, verified: false, addedAt: Date.now(), saved: null };
    }
  }
  return null;
}
