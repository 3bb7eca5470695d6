// The passwords that the main process keeps for a change between wallets: whoever has typed the password
// of one wallet isn't asked again for each of the others.
import type { Chain } from "../../../bridge/networks.js";

export interface SilentUnlockOptions {
  chain: Chain;
  walletFile: string;
  /** The prompt waits for this very wallet, and nobody has typed anything. */
  promptReady: () => boolean;
  /** The page's own way to unlock, with this password in place of the field's. */
  unlock: (password: string) => Promise<unknown>;
  isUnlocked: () => boolean;
  /** False when something else than the password kept the wallet closed. */
  wasTested?: () => boolean;
  /** Puts the prompt back as it was: the user never typed what was refused. */
  onRejected?: () => void;
}

/** Wallets that were tried once; a pick or new passwords arm them again. */
const attemptedWallets = new Set<string>();

/** Offers a password that has just opened the wallet. */
export function vaultCache(chain: Chain, walletFile: string, password: string): void {
  if (!walletFile || !password) return;
  const wallet = { chain, walletFile, password };
  zano.sessionCache(wallet).catch(() => {});
  zano.groupsUpdateMember(wallet).catch(() => {});
}

/** Locks an unlocked wallet group, too. */
export function vaultClear(): void {
  zano.sessionClearVault().catch(() => {});
}

/** For new passwords in the vault. */
export function resetSilentUnlockAttempts(): void {
  attemptedWallets.clear();
}
