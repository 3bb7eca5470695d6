// Whether the wallet program has a wallet open. It doesn't say, so the code that opens and closes wallets does.

let isOpen = false;
let tell = () => {};

export const isWalletOpen = (): boolean => isOpen;

/** Call this after opening, creating or restoring a wallet. */
export function noteWalletOpened(): void {
  isOpen = true;
  tell();
}

/** Call this before anything that closes the wallet, even if that may fail, and when the program ends. */
export function noteWalletClosed(): void {
  if (!isOpen) return;
  isOpen = false;
  tell();
}

/** Sets the only listener, which is called whenever a wallet is opened or closed. */
export function onWalletChange(listener: () => void): void {
  tell = listener;
}
