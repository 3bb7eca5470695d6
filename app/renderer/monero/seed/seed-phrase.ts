// A first check of a seed phrase. The wallet program checks whether its words are on one of Monero's lists
// and fit together.
import { explainWordCount } from "../../../contract/seed-lengths.js";
import { readTypedWords } from "../../lib/seed/typed-words.js";

/** The last of the 25 words is a checksum, which the wallet program doesn't need. */
const SEED_LENGTHS = [24, 25];

/** Returns the phrase in the form that the wallet program expects. Throws with a message for the user. */
export function validateSeed(seed: string): string {
  const words = readTypedWords(seed);
  if (SEED_LENGTHS.includes(words.length)) return words.join(" ");
  throw new Error(
    `Monero seed phrase must be 25 words. You entered ${words.length}.${explainWordCount(words.length, SEED_LENGTHS)}`,
  );
}

/**
 * Whether the last of 24 words is probably the checksum, which repeats one of the others. Then one of those is missing,
 * and the rest leads to an empty wallet.
 */
export function seemsToLackWord(seed: string): boolean {
  const words = seed.split(" ");
  return words.length === 24 && words.indexOf(words[23]!) < 23;
}
