// The passwords that the main process keeps for a change between wallets: whoever has typed the password
// of one wallet isn't asked again for each of the others. On the page such a password lives only as long as
// the attempt that uses it.
import type { Chain } from "../../../contract/networks.js";
import { notifyGroupsChanged } from "../groups/group-status.js";

/** Offers a password that has just opened the wallet. */
export function vaultCache(chain: Chain, walletFile: string, password: string): void {
  if (!walletFile || !password) return;
  const wallet = { chain, walletFile, password };
  zano.sessionCache(wallet).catch(() => {});
  zano.groupsUpdateMember(wallet).catch(() => {});
}

/** Locks an unlocked wallet group, too. */
export function vaultClear(): void {
  zano.sessionClearVault().then(notifyGroupsChanged, () => {});
}
