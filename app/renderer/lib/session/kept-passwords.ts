// The passwords that the main process keeps, so that the user needn't type the same one again for each
// wallet. The page itself holds such a password only during the attempt that uses it.
import type { Chain } from "../../../contract/networks.js";
import { notifyGroupsChanged } from "../groups/group-status.js";

/** Passes on a password that has just opened the wallet. */
export function vaultCache(chain: Chain, walletFile: string, password: string): void {
  if (!walletFile || !password) return;
  const wallet = { chain, walletFile, password };
  zano.sessionCache(wallet).catch(() => {});
  zano.groupsUpdateMember(wallet).catch(() => {});
}

/** Also locks an unlocked wallet group. */
export function vaultClear(): void {
  zano.sessionClearVault().then(notifyGroupsChanged, () => {});
}
