// What a page does immediately when it leaves a wallet, without waiting for the main process. Ending the
// wallet's session there is up to the page.
import { vaultClear } from "./kept-passwords.js";

export interface WalletLockOptions {
  endUnlock: () => void;
  setSessionPassword: () => void;
  /** Stops whatever is still running for the wallet, and removes everything that the page shows of it. */
  clearPage: () => void;
  secretForms: { clearAll: () => void };
  showUnlockOverlay: () => void;
  showWelcome: () => void;
}

export function createWalletLock(options: WalletLockOptions) {
  /** Called on every way out of a wallet. */
  function leaveWallet(): void {
    options.endUnlock();
    options.setSessionPassword();
    options.clearPage();
  }

  /** Called for every lock: the unlock prompt then covers the page. */
  function lockPage(): void {
    lock();
    options.showUnlockOverlay();
  }

  /** Called by a dialog that stays open without the wallet, since the unlock prompt would close it. */
  function lockToWelcome(): void {
    lock();
    options.showWelcome();
  }

  function lock(): void {
    leaveWallet();
    // This also locks an open wallet group, and must come before anything that the user does next.
    vaultClear();
    options.secretForms.clearAll();
  }

  return { leaveWallet, lockPage, lockToWelcome };
}
