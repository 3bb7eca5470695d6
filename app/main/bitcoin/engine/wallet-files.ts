// Creates wallet files. The open wallet isn't touched, and the phrase stays in the file until the user
// asks to see it.
import type { BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import { generateMnemonic } from "../../wallets/recovery-phrase.js";
import { forgetHistory } from "../history-store.js";
import { assertBip39Mnemonic, DEFAULT_PURPOSE, getNetwork, PURPOSES } from "../keys.js";
import type { WalletPayload } from "../model.js";
import { saveWallet } from "../store.js";

/** The wallets that were created since the application started and haven't been opened yet. */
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
    // A new wallet has no older addresses.
    scanPurposes: [DEFAULT_PURPOSE],
  });
  unopened.add(saved.walletFile);
  return saved;
}

/** True once for a wallet created here, since none of its addresses can have been given out before. */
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
  forgetHistory(walletFile);
  return { walletFile };
}
