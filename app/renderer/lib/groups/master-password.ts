import type { MemberWallet } from "../../../contract/records/groups.js";
import { notifyGroupsChanged } from "./group-status.js";

/**
 * Tries what was typed for a wallet as the master password of the groups. Returns the wallet's own password when a
 * group with the wallet in it is unlocked by that. Never throws.
 */
export async function tryGroupMasterPassword(wallet: MemberWallet): Promise<string | null> {
  try {
    const answer = await zano.groupsUnlockFor(wallet);
    if (!answer.ok) return null;
    notifyGroupsChanged();
    const own = await zano.sessionTake({ chain: wallet.chain, walletFile: wallet.walletFile });
    return own.ok && own.exact ? own.password : null;
  } catch {
    return null;
  }
}
