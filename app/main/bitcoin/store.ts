// The file of a Bitcoin wallet: its recovery phrase, encrypted with its password. It is written once, when
// the wallet is made, since a file that is written at every payment can be lost at every payment.
import { loadEncryptedFile, saveEncryptedFile, walletFileKind } from "../wallets/encrypted-file.js";
import type { WalletPayload } from "./model.js";

const WALLET_FILE = walletFileKind("bitcoin");

/** Replaces a wallet that is there. */
export function saveWallet(file: string, payload: WalletPayload, password: string): void {
  saveEncryptedFile(WALLET_FILE, file, payload, password);
}

/** Fails with a `WalletStoreError`, whose code is "bad-password" for a wrong password. */
export function loadWallet(file: string, password: string): WalletPayload {
  return loadEncryptedFile(WALLET_FILE, file, password) as WalletPayload;
}
