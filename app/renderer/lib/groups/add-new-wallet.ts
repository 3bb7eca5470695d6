import type { GroupRefusal, MemberWallet } from "../../../contract/records/groups.js";

/**
 * Adds a wallet that was made a moment ago, which has proven its password, to the unlocked group. Answers why it
 * isn't there, or null.
 */
export async function addNewWallet(wallet: MemberWallet): Promise<GroupRefusal | null> {
  // Where passwords are kept, the main process needn't open the wallet to check this one. Nothing may come in
  // between, so nobody waits.
  zano.sessionCache(wallet).catch(() => {});
  const answer = await zano.groupsAddMember(wallet);
  if (!answer.ok && answer.reason !== "duplicate") return answer;
  // Nobody can check that of a Monero wallet, and the group may know an older one of a file that was replaced.
  await zano.groupsUpdateMember(wallet).catch(() => {});
  return null;
}
