// Makes wallet files. The open wallet isn't touched, and the phrase stays in the file until the user asks.
import type { BitcoinNetwork } from "../../../bridge/records/bitcoin.js";
import { generateMnemonic } from "../../wallets/recovery-phrase.js";
import { assertBip39Mnemonic, DEFAULT_PURPOSE, getNetwork, PURPOSES } from "../keys.js";
import type { WalletPayload } from "../model.js";
import { saveWallet } from "../store.js";

interface NewWallet {
  walletFile: string;
  password: string;
  passphrase?: string;
  network?: BitcoinNetwork;
}

export function createWalletFile({ words, ...wallet }: NewWallet & { words?: number }): {
  walletFile: string;
} {
  return save(wallet, {
    mnemonic: generateMnemonic(words),
    // Nobody has older addresses of a new wallet.
    scanPurposes: [DEFAULT_PURPOSE],
  });
}

export function restoreWalletFile({ mnemonic, ...wallet }: NewWallet & { mnemonic: string }): {
  walletFile: string;
} {
  return save(wallet, {
    mnemonic: assertBip39Mnemonic(mnemonic),
    scanPurposes: [...PURPOSES],
    restored: true,
  });
}

function save(
  { walletFile, password, passphrase = "", network = "mainnet" }: NewWallet,
  {
    mnemonic,
    scanPurposes,
    restored,
  }: Pick<WalletPayload, "mnemonic" | "scanPurposes" | "restored">,
): { walletFile: string } {
  getNetwork(network);
  const payload: WalletPayload = {
    version: 1,
    network,
    mnemonic,
    passphrase,
    scanPurposes,
    createdAt: Date.now(),
    ...(restored && { restored }),
  };
  saveWallet(walletFile, payload, password);
  return { walletFile };
}
