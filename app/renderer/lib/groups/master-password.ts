import type { MemberWallet } from "../../../contract/records/groups.js";
import { getActiveGroup, notifyGroupsChanged } from "./group-status.js";

interface MasterPasswordTry {
  /** The wallet's own password, if the group has it. */
  own: string | null;
  /** The file of the group that this has unlocked. */
  unlockedGroup?: string;
}

/** Tries the password typed for a wallet as a master password. Never throws. */
export async function tryGroupMasterPassword(wallet: MemberWallet): Promise<MasterPasswordTry> {
  const before = await getActiveGroup();
  let unlockedGroup: string | undefined;
  try {
    const answer = await zano.groupsUnlockFor(wallet);
    if (!answer.ok) return { own: null };
    if (answer.active && answer.file !== before?.file) unlockedGroup = answer.file;
    notifyGroupsChanged();
    const own = await zano.sessionTake({ chain: wallet.chain, walletFile: wallet.walletFile });
    return { own: own.ok && own.exact ? own.password : null, unlockedGroup };
  } catch {
    return { own: null, unlockedGroup };
  }
}
