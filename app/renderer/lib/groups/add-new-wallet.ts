import type { GroupRefusal, MemberWallet } from "../../../bridge/records/groups.js";

/**
 * Adds a wallet to the unlocked group that was made a moment ago, which has proven its password. Answers why it
 * isn't in the group, or null.
 */
export async function addNewWallet(wallet: MemberWallet): Promise<GroupRefusal | null> {
  // Where passwords are kept, the main process needn't open the wallet to check this one.
  await zano.sessionCache(wallet).catch(() => {});
  const answer = await zano.groupsAddMember(wallet);
  if (!answer.ok && answer.reason !== "duplicate") return answer;
  // Nobody could check a Monero wallet's, and the group may know another of a file that was there before.
  await zano.groupsUpdateMember(wallet).catch(() => {});
  return null;
}
