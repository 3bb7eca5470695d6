// A group stores the full paths of its wallets. These lead nowhere once the wallets were copied to another computer
// or another user, or a folder above them was renamed.
import path from "node:path";
import type { Chain } from "../../contract/networks.js";
import { isWalletInReach, walletIdentity } from "../wallets/wallet-path.js";
import type { GroupMember } from "./group-file.js";

type FolderOf = (chain: Chain) => string;

/**
 * Looks for each missing wallet in the folder of its network. A file of the same name there may still be another
 * wallet, which only the group's password can tell.
 */
export function findMovedWallets(
  members: readonly GroupMember[],
  getWalletsDir: FolderOf,
): GroupMember[] {
  const taken = new Set(members.map((member) => walletIdentity(member)));
  return members.map((member) => {
    const found = findMovedWallet(member, getWalletsDir);
    if (!found || taken.has(walletIdentity(found))) return member;
    taken.add(walletIdentity(found));
    return found;
  });
}

/**
 * Called when a wallet that was found turns out to be another one. It may be the group's next wallet of the same
 * name, which was in another folder.
 */
export function passOnMovedWallet(
  members: readonly GroupMember[],
  refused: GroupMember,
  getWalletsDir: FolderOf,
): GroupMember[] {
  const place = walletIdentity(refused);
  let isPassedOn = false;
  return members.map((member, index) => {
    if (member === refused) return refused.saved!;
    if (isPassedOn || index < members.indexOf(refused)) return member;
    const found = findMovedWallet(member, getWalletsDir);
    if (!found || walletIdentity(found) !== place) return member;
    isPassedOn = true;
    return found;
  });
}

function findMovedWallet(member: GroupMember, getWalletsDir: FolderOf): GroupMember | null {
  if (isWalletInReach(member.walletFile)) return null;
  // The path may come from Windows, whose rules also split the paths of other systems.
  const name = path.win32.basename(member.walletFile);
  const walletFile = path.join(getWalletsDir(member.chain), name);
  if (!isWalletInReach(walletFile)) return null;
  return { ...member, walletFile, verified: false, saved: member };
}
