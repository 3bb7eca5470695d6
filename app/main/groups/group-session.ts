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
    members: members.map(({ chain, walletFile, verified, addedAt }) => ({
      chain,
      walletFile,
      verified,
      addedAt,
      exists: !isWalletMissing(walletFile),
    })),
  };
}

export function findMember(
  { members }: GroupSession,
  target: MemberTarget,
): GroupMember | undefined {
  const wanted = walletIdentity({ ...target, walletFile: target.walletFile.trim() });
  return members.find((member) => walletIdentity(member) === wanted);
}
