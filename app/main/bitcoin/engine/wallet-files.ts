// Makes wallet files. The open wallet isn't touched, and the phrase stays in the file until the user asks.
import type { BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import { generateMnemonic } from "../../wallets/recovery-phrase.js";
import { assertBip39Mnemonic, DEFAULT_PURPOSE, getNetwork, PURPOSES } from "../keys.js";
import type { WalletPayload } from "../model.js";
import { saveWallet } from "../store.js";

/** The wallets created since the application started that have not been opened yet. */
const unopened = new Set<string>();

interface NewWallet {
  walletFile: string;
  password: string;
  passphrase?: string;
  network?: BitcoinNetwork;
}

export function createWalletFile({ words, ...wallet }: NewWallet & { words?: number }): {
  walletFile: string;
} {
  const saved = save(wallet, {
    mnemonic: generateMnemonic(words),
    // Nobody has older addresses of a new wallet.
    scanPurposes: [DEFAULT_PURPOSE],
  });
  unopened.add(saved.walletFile);
  return saved;
}

/** True once for a wallet created here: until then none of its addresses can have been given out. */
export function isFirstOpening(walletFile: string): boolean {
  return unopened.delete(walletFile);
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
  unopened.delete(walletFile);
  saveWallet(walletFile, payload, password);
  return { walletFile };
}
