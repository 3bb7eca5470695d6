// An unlocked group in memory.
import type { ActiveGroup, MemberTarget } from "../../contract/records/groups.js";
import { isWalletMissing, walletIdentity } from "../wallet-path.js";
import type { FileKey } from "../wallets/encrypted-file.js";
import type { GroupContent, GroupMember } from "./group-file.js";

export interface GroupSession extends GroupContent {
  file: string;
  key: FileKey;
}

/** What pages may know about the group. */
export function describe({ file, name, members }: GroupSession): ActiveGroup {
  return {
    ok: true,
    active: true,
    file,
    name,
    members: members.map((member) => {
      const { chain, walletFile, verified, addedAt } = member;
      const exists = !isWalletMissing(walletFile);
      const known = { chain, walletFile, verified, addedAt, exists };
      return isReplaced(member) ? { ...known, isReplaced: true } : known;
    }),
  };
}

/** Whether the file has a new wallet in place of the one that the group's password opens. */
export function isReplaced({ password, earlierPasswords = [] }: GroupMember): boolean {
  return earlierPasswords.includes(password);
}

export function findMember(
  { members }: GroupSession,
  target: MemberTarget,
): GroupMember | undefined {
  const wanted = walletIdentity({ ...target, walletFile: target.walletFile.trim() });
  return members.find((member) => walletIdentity(member) === wanted);
}
