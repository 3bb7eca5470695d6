// Opens wallets, after starting the wallet program if necessary.
import type { LockedWallet } from "../../lib/session/wallet-sessions.js";
import { startBackend } from "../backend/start.js";
import { currentSession } from "../state.js";

export const engine = {
  revealWalletsFolder: monero.revealWalletsFolder,
  closeWallet: monero.closeWallet,
  async openWallet(wallet: LockedWallet): Promise<{ walletFile: string }> {
    const isCurrent = currentSession();
    await startBackend();
    // Throwing here is safe: nothing is open yet that would have to be closed again.
    if (!isCurrent()) throw new Error("The page was left before the wallet could be opened.");
    return monero.openWallet(wallet);
  },
};
