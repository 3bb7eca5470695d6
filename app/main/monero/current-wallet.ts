// Whoever waits for the wallet program must know afterwards whether it still holds the same wallet.
import { current } from "../wallets/wallet-session.js";

/** Notes the open wallet. The function that it answers tells whether that is still the one that is open. */
export function currentWallet(): () => boolean {
  const asked = current("monero");
  return () => {
    const open = current("monero");
    if (!asked || !open) return false;
    return open.walletFile === asked.walletFile && open.instance === asked.instance;
  };
}
