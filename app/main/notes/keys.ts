// Notes of a Zano wallet are shared under keys made from its view secret. They live here, in memory only.
import { normalizeWalletPath } from "../wallets/wallet-path.js";

interface NotesKeys {
  encKey: Uint8Array;
}

const keysByWallet = new Map<string, NotesKeys>();

/** Forgets the keys of one wallet, and tells whether there were any, or those of every wallet. */
export function wipeKeys(walletFile?: string): boolean {
  const wallets = walletFile ? [normalizeWalletPath(walletFile)] : [...keysByWallet.keys()];
  for (const wallet of wallets) keysByWallet.get(wallet)?.encKey.fill(0);
  const wiped = wallets.filter((wallet) => keysByWallet.delete(wallet));
  return !walletFile || wiped.length > 0;
}
