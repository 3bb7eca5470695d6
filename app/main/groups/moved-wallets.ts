// A group names its wallets by whole paths. These lead nowhere once the wallets were copied to another computer or
// another user, or a folder above them has a new name.
import path from "node:path";
import type { Chain } from "../../bridge/networks.js";
import { isWalletInReach, walletIdentity } from "../wallets/wallet-path.js";
import type { GroupMember } from "./group-file.js";

/**
 * Looks in the folder of its network for each wallet that is out of reach. A file of the same name there may still be
 * another wallet, which only the group's password can tell. Wallets before `start` stay as they are.
 */
export function findMovedWallets(
  members: readonly GroupMember[],
  getWalletsDir: (chain: Chain) => string,
  start = 0,
): GroupMember[] {
  const taken = new Set(members.map((member) => walletIdentity(member)));
  return members.map((member, index) => {
    if (index < start || isWalletInReach(member.walletFile)) return member;
    // The path may come from Windows. Its rules also split the paths of other systems.
    const name = path.win32.basename(member.walletFile);
    const walletFile = path.join(getWalletsDir(member.chain), name);
    const found = { ...member, walletFile, verified: false, saved: member };
    if (taken.has(walletIdentity(found)) || !isWalletInReach(walletFile)) return member;
    taken.add(walletIdentity(found));
    return found;
  });
}
