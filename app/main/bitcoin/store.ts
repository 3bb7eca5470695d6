// The file of a Bitcoin wallet: its recovery phrase, encrypted with its password. It is written only once,
// when the wallet is created, since a file that is rewritten at every payment can be lost at every
// payment.
import { loadEncryptedFile, saveEncryptedFile, walletFileKind } from "../wallets/encrypted-file.js";
import type { WalletPayload } from "./model.js";

const WALLET_FILE = walletFileKind("bitcoin");

/** Replaces an existing file. */
export function saveWallet(file: string, payload: WalletPayload, password: string): void {
  saveEncryptedFile(WALLET_FILE, file, payload, password);
}

/** Throws a `WalletStoreError`, whose code is "bad-password" for a wrong password. */
export function loadWallet(file: string, password: string): WalletPayload {
  return loadEncryptedFile(WALLET_FILE, file, password) as WalletPayload;
}
