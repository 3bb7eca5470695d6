// The file of an Ethereum wallet: its recovery phrase, and what the wallet must remember about its accounts
// and payments. It is saved after every change while the wallet is open.
import {
  assertInPlace,
  type FileKey,
  loadEncryptedFile,
  openEncryptedFile,
  saveEncryptedFile,
  walletFileKind,
} from "../wallets/encrypted-file.js";
import type { EthereumWalletPayload } from "./model.js";

const WALLET_FILE = walletFileKind("ethereum");

/** With a password, replaces an existing file. The key of an open wallet only saves the file that it opened. */
export function saveWallet(
  file: string,
  payload: EthereumWalletPayload,
  password: string | FileKey,
): void {
  if (typeof password === "object") assertInPlace(WALLET_FILE, file, password);
  saveEncryptedFile(WALLET_FILE, file, payload, password);
}

/** Throws a `WalletStoreError`, whose code is "bad-password" for a wrong password. */
export function loadWallet(file: string, password: string): EthereumWalletPayload {
  return loadEncryptedFile(WALLET_FILE, file, password) as EthereumWalletPayload;
}

/** Like `loadWallet`, but also returns the key, which saves the wallet for as long as it is open. */
export function openWalletFile(
  file: string,
  password: string,
): { payload: EthereumWalletPayload; key: FileKey } {
  const { content, key } = openEncryptedFile(WALLET_FILE, file, password);
  return { payload: content as EthereumWalletPayload, key };
}
