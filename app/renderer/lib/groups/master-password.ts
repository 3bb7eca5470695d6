import type { MemberWallet } from "../../../bridge/records/groups.js";
import { readConfiguration } from "../page/configuration.js";
import { notifyGroupsChanged } from "./group-status.js";

/**
 * Tries what was typed for a wallet as the master password of the group used last. Answers the wallet's own
 * password when that unlocks the group and the wallet is in it. Never fails, and unlocks nothing once aborted.
 */
export async function tryGroupMasterPassword(
  { chain, walletFile, password }: MemberWallet,
  signal: AbortSignal,
): Promise<string | null> {
  try {
    const { lastGroupFile } = await readConfiguration();
    if (!lastGroupFile || !walletFile) return null;
    const status = await zano.groupsStatus();
    if (status.active || signal.aborted) return null;
    const answer = await zano.groupsUnlock({ file: lastGroupFile, password });
    if (!answer.ok) return null;
    notifyGroupsChanged();
    const own = await zano.sessionTake({ chain, walletFile });
    return own.ok && own.exact ? own.password : null;
  } catch {
    return null;
  }
}
