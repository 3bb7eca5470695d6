// Whether the wallet program has a wallet loaded. It doesn't tell, so who opens and closes wallets does.

let isOpen = false;
let tell = () => {};

export const isWalletOpen = (): boolean => isOpen;

/** For whoever has opened, created or restored a wallet. */
export function noteWalletOpened(): void {
  isOpen = true;
  tell();
}

/** Before anything that closes the wallet, also when it then fails; and when the program ends. */
export function noteWalletClosed(): void {
  if (!isOpen) return;
  isOpen = false;
  tell();
}

/** Sets the one listener, who is told whenever a wallet comes or goes. */
export function onWalletChange(listener: () => void): void {
  tell = listener;
}
