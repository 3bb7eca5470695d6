// Creates wallet files. The open wallet isn't touched, and the phrase stays in the file until the user
// asks to see it.
import type { BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import { generateMnemonic } from "../../wallets/recovery-phrase.js";
import { forgetHistory } from "../history-store.js";
import {
  addressAt,
  assertBip39Mnemonic,
  DEFAULT_PURPOSE,
  deriveAccount,
  getNetwork,
  mnemonicToSeed,
  rootFromSeed,
} from "../keys.js";
import type { WalletPayload } from "../model.js";
import { deriveKey, makeRoom, markSetAsideNoted, recordsFileFor } from "../pending-store.js";
import { saveWallet } from "../store.js";

/**
 * The `createdAt` of each new wallet that hasn't been opened yet. Its path wouldn't do, since another wallet's file may
 * have been moved there.
 */
const unopened = new Set<number>();

interface NewWallet {
  walletFile: string;
  password: string;
  passphrase?: string;
  network?: BitcoinNetwork;
}

export function createWalletFile({ words, ...wallet }: NewWallet & { words?: number }): {
  walletFile: string;
  /** The first one to receive with. */
  address: string;
} {
  const payload = save(wallet, { mnemonic: generateMnemonic(words) });
  unopened.add(payload.createdAt);
  return { walletFile: wallet.walletFile, address: firstAddressOf(payload) };
}

/** True once for a wallet created here, since none of its addresses can have been given out before. */
export function isFirstOpening({ createdAt }: WalletPayload): boolean {
  return unopened.delete(createdAt);
}

export function restoreWalletFile({ mnemonic, ...wallet }: NewWallet & { mnemonic: string }): {
  walletFile: string;
} {
  save(wallet, { mnemonic: assertBip39Mnemonic(mnemonic), restored: true });
  return { walletFile: wallet.walletFile };
}

function save(
  { walletFile, password, passphrase = "", network = "mainnet" }: NewWallet,
  { mnemonic, restored }: Pick<WalletPayload, "mnemonic" | "restored">,
): WalletPayload {
  getNetwork(network);
  const payload: WalletPayload = {
    version: 1,
    network,
    mnemonic,
    passphrase,
    createdAt: Date.now(),
    ...(restored && { restored }),
  };
  saveWallet(walletFile, payload, password);
  forgetHistory(walletFile);
  leaveEarlierRecords(walletFile, payload);
  return payload;
}

function firstAddressOf({ mnemonic, passphrase, network = "mainnet" }: WalletPayload): string {
  const seed = mnemonicToSeed(mnemonic, passphrase);
  const root = rootFromSeed(seed);
  const account = deriveAccount(root, DEFAULT_PURPOSE, network);
  try {
    return addressAt(account, DEFAULT_PURPOSE, network, 0, 0).address;
  } finally {
    seed.fill(0);
    root.wipePrivateData();
    account.wipePrivateData();
  }
}

/** Keeps the records of a deleted wallet that had this name, but tells the new one's user nothing about them. */
function leaveEarlierRecords(
  walletFile: string,
  { mnemonic, passphrase, network = "mainnet" }: WalletPayload,
): void {
  const recordsFile = recordsFileFor(walletFile);
  const seed = mnemonicToSeed(mnemonic, passphrase);
  try {
    makeRoom(recordsFile, deriveKey(seed), network);
    markSetAsideNoted(recordsFile);
  } catch (error) {
    // The first unlock tries again, and tells the user.
    console.warn("[btc] an earlier wallet's records stay in place:", (error as Error).message);
  } finally {
    seed.fill(0);
  }
}
