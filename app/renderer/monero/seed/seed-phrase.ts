// A first look at a seed phrase. Whether its words are on one of Monero's lists and fit together, the wallet
// program says.
import { readTypedWords } from "../../lib/seed/typed-words.js";

const SEED_WORDS = 25;

/** Returns the phrase as the wallet program takes it. Throws with what to tell the user. */
export function validateSeed(seed: string): string {
  const words = readTypedWords(seed);
  if (words.length === SEED_WORDS) return words.join(" ");
  throw new Error(`Monero seed phrase must be ${SEED_WORDS} words. You entered ${words.length}.`);
}
