// Code that waits for the wallet program has to check afterwards whether it still has the same wallet open.
import { findOpenWallet } from "../wallets/wallet-session.js";

/** Notes the open wallet. The returned function tells whether that one is still open. */
export function currentWallet(): () => boolean {
  const asked = findOpenWallet("monero");
  return () => {
    const open = findOpenWallet("monero");
    if (!asked || !open) return false;
    return open.walletFile === asked.walletFile && open.instance === asked.instance;
  };
}
