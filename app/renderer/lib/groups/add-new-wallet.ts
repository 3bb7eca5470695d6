import type { GroupRefusal, MemberWallet } from "../../../contract/records/groups.js";

/**
 * Adds a wallet that has just been created, and so has proven its password, to the unlocked group. Returns the
 * reason if that fails, or null.
 */
export async function addNewWallet(wallet: MemberWallet): Promise<GroupRefusal | null> {
  // If passwords are kept, this saves the main process from opening the wallet to check its password. Not
  // awaited, so that no other request comes in between.
  zano.sessionCache(wallet).catch(() => {});
  const answer = await zano.groupsAddMember(wallet);
  if (!answer.ok && answer.reason !== "duplicate") return answer;
  // The password may not have been checked, but it has just created the wallet.
  await zano.groupsUpdateMember(wallet).catch(() => {});
  return null;
}
