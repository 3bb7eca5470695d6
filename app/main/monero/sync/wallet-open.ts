// Whether the wallet program has a wallet loaded. It doesn't tell, so who opens and closes wallets does.

let isOpen = false;

/** For whoever has opened, created or restored a wallet. */
export function noteWalletOpened(): void {
  isOpen = true;
}

/** Before anything that closes the wallet, also when it then fails; and when the program ends. */
export function noteWalletClosed(): void {
  isOpen = false;
}

export const isWalletOpen = (): boolean => isOpen;
