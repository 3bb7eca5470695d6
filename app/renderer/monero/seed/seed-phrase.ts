// A first check of a seed phrase. The wallet program checks whether its words are on one of Monero's lists
// and fit together.
import { explainWordCount } from "../../../contract/seed-lengths.js";
import { readTypedWords } from "../../lib/seed/typed-words.js";

/** The last of the 25 words is a checksum, which the wallet program doesn't need. */
const SEED_LENGTHS = [24, 25];

/** Returns the phrase in the form that the wallet program expects. Throws with a message for the user. */
export function validateSeed(seed: string): string {
  const words = readTypedWords(seed);
  // The checksum repeats one of the words before it. So a word was left out elsewhere, and the others would lead to an
  // empty wallet.
  if (words.length === 24 && words.slice(0, 23).includes(words[23]!)) {
    throw new Error(
      "Monero seed phrase must be 25 words. You entered 24, and one before the last seems to be missing.",
    );
  }
  if (SEED_LENGTHS.includes(words.length)) return words.join(" ");
  throw new Error(
    `Monero seed phrase must be 25 words. You entered ${words.length}.${explainWordCount(words.length, SEED_LENGTHS)}`,
  );
}
