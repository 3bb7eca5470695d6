// Opens wallets from their group.
import type { Chain } from "../../../contract/networks.js";
import type { GroupMemberView, MemberTarget } from "../../../contract/records/groups.js";
import { switchChain } from "../page/chain-switch.js";
import { chainsFromHere, currentChain } from "../page/current-chain.js";
import { readLastWallets } from "../page/last-wallets.js";
import { memberKey } from "./group-status.js";
import { groupsUiHost } from "./groups-host.js";

/** Opens the wallet on this page or on that of its network. */
export async function openWallet({ chain, walletFile }: MemberTarget): Promise<void> {
  if (chain === currentChain()) await groupsUiHost().openWalletHere(walletFile);
  else await switchChain(chain, walletFile);
}

/**
 * Opens the group's wallet that the user most likely wants: the last one used, on the page's own network if
 * possible. Returns false if none of the group's wallet files exists.
 */
export async function openGroupEntryWallet(members: readonly GroupMemberView[]): Promise<boolean> {
  const present = members.filter(({ exists }) => exists);
  const lastWallets = await readLastWallets();
  const entry =
    chainsFromHere()
      .map((chain) => findMember(present, chain, lastWallets(chain)))
      .find((member) => member !== undefined) ?? present[0];
  if (!entry) return false;
  await openWallet(entry);
  return true;
}

function findMember(members: GroupMemberView[], chain: Chain, walletFile: string) {
  const key = memberKey(chain, walletFile);
  return members.find((member) => memberKey(member.chain, member.walletFile) === key);
}
