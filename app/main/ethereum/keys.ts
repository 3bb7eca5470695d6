// From the recovery phrase to the keys and addresses of its accounts.
// Whoever gets a private key wipes it after use and never logs it.
import { HARDENED_OFFSET, HDKey } from "@scure/bip32";
import { addr } from "micro-eth-signer";
import {
  deriveSeed,
  findLengthFault,
  findWordsFault,
  normalizeMnemonic,
} from "../wallets/recovery-phrase.js";
import type { AccountKey } from "./model.js";

/** Where BIP44 puts Ethereum's addresses; the test network uses the same ones. */
const CHAIN_PATH = "m/44'/60'/0'/0";

export function derivationPathAt(index = 0): string {
  if (isAccountIndex(index)) return `${CHAIN_PATH}/${index}`;
  throw new Error("Bad address index");
}

/** From 2^31 on, numbers name hardened steps, which are other keys. */
export function isAccountIndex(index: number): boolean {
  return Number.isInteger(index) && index >= 0 && index < HARDENED_OFFSET;
}

/** Answers the normalized phrase; fails with what is wrong with it. */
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

/** Without their private keys, and in a fraction of the time that one by one would take. */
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
