// Derives the keys and addresses of accounts from the recovery phrase. Callers that get a private
// key must wipe it after use and never log it.
import { HARDENED_OFFSET, HDKey } from "@scure/bip32";
import { addr } from "micro-eth-signer";
import {
  deriveSeed,
  findLengthFault,
  findWordsFault,
  normalizeMnemonic,
} from "../wallets/recovery-phrase.js";
import type { AccountKey } from "./model.js";

/** The BIP44 path for Ethereum; the test network uses the same one. */
const CHAIN_PATH = "m/44'/60'/0'/0";

export function derivationPathAt(index = 0): string {
  if (isAccountIndex(index)) return `${CHAIN_PATH}/${index}`;
  throw new Error("Bad address index");
}

/** Indexes from 2^31 on are hardened and lead to other keys. */
export function isAccountIndex(index: number): boolean {
  return Number.isInteger(index) && index >= 0 && index < HARDENED_OFFSET;
}

/** Returns the normalized phrase. Throws with what is wrong with it. */
export function assertBip39Mnemonic(phrase: string | null | undefined): string {
  const words = normalizeMnemonic(phrase);
  const fault = findLengthFault(words) ?? findWordsFault(words);
  if (fault) throw new Error(fault);
  return words;
}

export function walletFromMnemonic(phrase: string, passphrase = "", index = 0): AccountKey {
  const node = deriveNode(phrase, passphrase, derivationPathAt(index));
  const { privateKey, publicKey } = node;
  node.wipePrivateData();
  return { address: addr.fromPublicKey(publicKey!), privateKey: privateKey! };
}

/**
 * Doesn't derive private keys, and takes a fraction of the time that deriving one account after the
 * other would.
 */
export function addressesFromMnemonic(
  phrase: string,
  passphrase: string,
  indexes: readonly number[],
): string[] {
  for (const index of indexes) derivationPathAt(index);
  const chain = deriveNode(phrase, passphrase, CHAIN_PATH).wipePrivateData();
  return indexes.map((index) => addr.fromPublicKey(chain.deriveChild(index).publicKey!));
}

function deriveNode(phrase: string, passphrase: string, path: string): HDKey {
  const seed = deriveSeed(assertBip39Mnemonic(phrase), passphrase);
  const root = HDKey.fromMasterSeed(seed);
  seed.fill(0);
  try {
    return root.derive(path);
  } finally {
    root.wipePrivateData();
  }
}
