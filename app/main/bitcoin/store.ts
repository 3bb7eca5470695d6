// The file of a Bitcoin wallet: its recovery phrase, encrypted with its password. It is written only once,
// when the wallet is created, since a file that is rewritten at every payment can be lost at every
// payment.
import {
  assertInPlace,
  forgetKey,
  loadEncryptedFile,
  openEncryptedFile,
  saveEncryptedFile,
  walletFileKind,
} from "../wallets/encrypted-file.js";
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

/** Like `loadWallet`, but also returns the file's salt, which no other wallet's file has. */
export function openWalletFile(
  file: string,
  password: string,
): { payload: WalletPayload; salt: Buffer } {
  const { content, key } = openEncryptedFile(WALLET_FILE, file, password);
  forgetKey(key);
  return { payload: content as WalletPayload, salt: key.salt };
}

/**
 * Call this before anything is saved beside an open wallet's file: there may be another wallet of that name now.
 * Throws with the message for the user.
 */
export function assertWalletInPlace({ walletFile, salt }: { walletFile: string; salt: Buffer }) {
  assertInPlace(WALLET_FILE, walletFile, { salt });
}
