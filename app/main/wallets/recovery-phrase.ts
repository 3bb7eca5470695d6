// BIP39 recovery phrases, from which the wallet's keys are derived on every network that uses them. Callers must
// never log a phrase or a seed, and must wipe the seed after use.
import { pbkdf2Sync } from "node:crypto";
import * as bip39 from "@scure/bip39";
import { wordlist } from "@scure/bip39/wordlists/english.js";
import type { SeedForDisplay } from "../../contract/records/phrase-wallet.js";
import { describeUnlistedWords, isMostlyListed, WRONG_ORDER } from "./unlisted-words.js";

/** No two words of the list begin with the same letters, so metal plates often have only these. */
const PREFIX_LETTERS = 4;

/** Lower-case words in full, with single blanks between them. */
export function normalizeMnemonic(phrase: string | null | undefined): string {
  const text = String(phrase ?? "").normalize("NFKD");
  return text.toLowerCase().trim().split(/\s+/).map(completeWord).join(" ");
}

function completeWord(word: string): string {
  if (word.length < PREFIX_LETTERS || wordlist.includes(word)) return word;
  return wordlist.find((listed) => listed.startsWith(word)) ?? word;
}

export function generateMnemonic(wordCount = 12): string {
  if (wordCount !== 12 && wordCount !== 24) throw new Error("Word count must be 12 or 24");
  return bip39.generateMnemonic(wordlist, wordCount === 12 ? 128 : 256);
}

/** What is wrong with the length of a normalized phrase, as a sentence; null for a good one. */
export function findLengthFault(phrase: string): string | null {
  const count = phrase ? phrase.split(" ").length : 0;
  return count < 12 || count > 24 ? `Expected 12–24 words, got ${count}` : null;
}

/** What is wrong with the words of a normalized phrase, as a sentence; null for a good one. */
export function findWordsFault(phrase: string): string | null {
  if (bip39.validateMnemonic(phrase, wordlist)) return null;
  const words = phrase.split(" ");
  if (words.length % 3) {
    return `A BIP39 phrase has 12, 15, 18, 21 or 24 words, got ${words.length}`;
  }
  const isListed = (word: string) => wordlist.includes(word);
  if (!isMostlyListed(words, isListed)) {
    return "Most of these words aren't on the English word list. Only a phrase in English can be restored.";
  }
  return describeUnlistedWords(words, isListed) ?? WRONG_ORDER;
}

/** The passphrase is never shown. */
export function describeSeed(wallet: { mnemonic: string; passphrase?: string }): SeedForDisplay {
  const { mnemonic, passphrase } = wallet;
  if (!mnemonic) throw new Error("Seed is not available");
  return {
    mnemonic,
    wordCount: mnemonic.split(" ").length,
    passphraseProtected: Boolean(passphrase),
  };
}

/**
 * The phrase must be valid and normalized. Uses Node's own key derivation, which is twenty times as fast as the
 * one in JavaScript.
 */
export function deriveSeed(phrase: string, passphrase: string): Uint8Array {
  const salt = `mnemonic${passphrase}`.normalize("NFKD");
  return pbkdf2Sync(phrase, salt, 2048, 64, "sha512");
}
