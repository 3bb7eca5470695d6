// A first check of a BIP39 phrase. The main process checks whether the words are on the list and the
// checksum is right.
import { type Chain, nameWithArticle } from "../../../contract/networks.js";
import { explainWordCount } from "../../../contract/seed-lengths.js";
import { readTypedWords } from "../seed/typed-words.js";

const PHRASE_LENGTHS = [12, 15, 18, 21, 24];

/** Returns the phrase in lower case with single spaces. Throws with the message for the user. */
export function validateSeed(text: string, chain: Chain): string {
  const words = readTypedWords(text);
  if (!words.length) throw new Error("Enter your recovery phrase.");
  if (PHRASE_LENGTHS.includes(words.length)) return words.join(" ");
  throw new Error(
    `${nameWithArticle(chain)} recovery phrase has 12, 15, 18, 21, or 24 words (got ${words.length}).${explainWordCount(words.length, PHRASE_LENGTHS)}`,
  );
}
