import type { MemberWallet } from "../../../contract/records/groups.js";
import { notifyGroupsChanged } from "./group-status.js";

/**
 * Tries the password typed for a wallet as a master password. If it unlocks a group with this wallet, returns the
 * wallet's own password, and otherwise null. Never throws.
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
