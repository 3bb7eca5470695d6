// What a page does at once when it leaves a wallet, before any answer of the main process. The page itself
// ends the wallet's session there.

export interface WalletLockOptions {
  endUnlock: () => void;
  setSessionPassword: () => void;
  /** Ends what still goes on for the wallet, and takes away all that the page shows of it. */
  clearPage: () => void;
  secretForms: { clearAll: () => void };
  showUnlockOverlay: () => void;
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
    leaveWallet();
    options.secretForms.clearAll();
    options.showUnlockOverlay();
  }

  return { leaveWallet, lockPage };
}
