// A first look at a BIP39 phrase. Whether its words are on the list and fit together, the main process says.
import { type Chain, nameWithArticle } from "../../../contract/networks.js";
import { readTypedWords } from "../seed/typed-words.js";

const PHRASE_LENGTHS = [12, 15, 18, 21, 24];

/** Returns the phrase in lower case with single blanks. Throws with what to tell the user. */
export function validateSeed(text: string, chain: Chain): string {
  const words = readTypedWords(text);
  if (!words.length) throw new Error("Enter your recovery phrase.");
  if (PHRASE_LENGTHS.includes(words.length)) return words.join(" ");
  throw new Error(
    `${nameWithArticle(chain)} recovery phrase has 12, 15, 18, 21, or 24 words (got ${words.length}).`,
  );
}
