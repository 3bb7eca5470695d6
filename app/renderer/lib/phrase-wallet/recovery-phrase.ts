// A first look at a BIP39 phrase. Whether its words are on the list and fit together, the main process says.
import { type Chain, nameWithArticle } from "../../../bridge/networks.js";

const PHRASE_LENGTHS = [12, 15, 18, 21, 24];

/** Answers the phrase as it is written, in lower case with single blanks. Fails with what to tell the user. */
export function validateSeed(text: string, chain: Chain): string {
  const words = text.toLowerCase().match(/\S+/g) ?? [];
  if (!words.length) throw new Error("Enter your recovery phrase.");
  if (!PHRASE_LENGTHS.includes(words.length)) {
    throw new Error(
      `${nameWithArticle(chain)} recovery phrase has 12, 15, 18, 21, or 24 words (got ${words.length}).`,
    );
  }
  const phrase = words.join(" ");
  if (/[^a-z ]/.test(phrase)) throw new Error("Seed words must contain only letters.");
  return phrase;
}
