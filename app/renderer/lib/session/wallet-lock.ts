// What a page does at once when it leaves a wallet, before any answer of the main process. The page itself
// ends the wallet's session there.
import { vaultClear } from "./kept-passwords.js";

export interface WalletLockOptions {
  endUnlock: () => void;
  setSessionPassword: () => void;
  /** Ends what still goes on for the wallet, and takes away all that the page shows of it. */
  clearPage: () => void;
  secretForms: { clearAll: () => void };
  showUnlockOverlay: () => void;
  showWelcome: () => void;
}

export function createWalletLock(options: WalletLockOptions) {
  /** For every way out of a wallet. */
  function leaveWallet(): void {
    options.endUnlock();
    options.setSessionPassword();
    options.clearPage();
  }

  /** For every lock: the page lies behind its password. */
  function lockPage(): void {
    lock();
    options.showUnlockOverlay();
  }

  /** For a dialog that goes on without the wallet: the prompt would close it. */
  function lockToWelcome(): void {
    lock();
    options.showWelcome();
  }

  function lock(): void {
    leaveWallet();
    // It locks an open wallet group, too, and must come before anything that the user does next.
    vaultClear();
    options.secretForms.clearAll();
  }

  return { leaveWallet, lockPage, lockToWelcome };
}
