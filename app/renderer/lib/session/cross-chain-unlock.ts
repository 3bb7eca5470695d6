// The passwords that the main process keeps for a change between wallets: whoever has typed the password
// of one wallet isn't asked again for each of the others. On the page such a password lives only as long as
// the attempt that uses it.
import type { Chain } from "../../../bridge/networks.js";
import type { MemberTarget } from "../../../bridge/records/groups.js";
import { notifyGroupsChanged } from "../groups/group-status.js";
import type { UnlockOutcome } from "./unlock-attempts.js";

export interface SilentUnlockOptions {
  wallet: MemberTarget;
  /** The prompt waits for this very wallet, and nobody has typed anything. */
  promptReady: () => boolean;
  unlock: (password: string) => Promise<UnlockOutcome>;
  /** Puts the prompt back as it was: the user never typed what was refused. */
  onRejected: () => void;
}

/** Tries the password that is kept for the wallet. Answers false when there was none to try. */
export async function silentUnlock(options: SilentUnlockOptions): Promise<boolean> {
  const { wallet, promptReady, unlock, onRejected } = options;
  const kept = await zano.sessionTake(wallet).catch(() => null);
  if (!kept?.ok || !promptReady()) return false;
  if ((await unlock(kept.password)) === "refused") {
    // It would be tried again each time.
    zano.sessionEvict(wallet).catch(() => {});
    onRejected();
  }
  return true;
}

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
