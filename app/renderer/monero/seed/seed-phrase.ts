// A first check of a seed phrase. The wallet program checks whether its words are on one of Monero's lists
// and fit together.
import { readTypedWords } from "../../lib/seed/typed-words.js";

const SEED_WORDS = 25;

/** Returns the phrase in the form that the wallet program expects. Throws with a message for the user. */
export function validateSeed(seed: string): string {
  const words = readTypedWords(seed);
  if (words.length === SEED_WORDS) return words.join(" ");
  throw new Error(`Monero seed phrase must be ${SEED_WORDS} words. You entered ${words.length}.`);
}
