// The file of an Ethereum wallet: its recovery phrase, and what the wallet must remember of its accounts and
// payments. It is saved anew with every change while the wallet is open.
import {
  type FileKey,
  loadEncryptedFile,
  openEncryptedFile,
  saveEncryptedFile,
  walletFileKind,
} from "../wallets/encrypted-file.js";
import type { EthereumWalletPayload } from "./model.js";

const WALLET_FILE = walletFileKind("ethereum");

/** Replaces a wallet that is there. With the key of an open one it takes no longer than the disk does. */
export function saveWallet(
  file: string,
  payload: EthereumWalletPayload,
  password: string | FileKey,
): void {
  saveEncryptedFile(WALLET_FILE, file, payload, password);
}

/** Fails with a `WalletStoreError`, whose code is "bad-password" for a wrong password. */
export function loadWallet(file: string, password: string): EthereumWalletPayload {
  return loadEncryptedFile(WALLET_FILE, file, password) as EthereumWalletPayload;
}

/** Like `loadWallet`, with a key to save the wallet with for as long as it is open. */
export function openWalletFile(
  file: string,
  password: string,
): { payload: EthereumWalletPayload; key: FileKey } {
  const { content, key } = openEncryptedFile(WALLET_FILE, file, password);
  return { payload: content as EthereumWalletPayload, key };
}
