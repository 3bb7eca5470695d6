// Reads a seed phrase that was typed or pasted.

/** Lojban's words contain apostrophes, and other languages have letters of any script. */
const WORD = /[\p{L}\p{M}\p{N}_]+(?:'[\p{L}\p{M}]+)*/gu;
const NUMBER = /^\p{N}+$/u;

/**
 * Returns the words in lower case, without the numbers of a numbered list or anything else between them. In
 * the wallet programs' word lists, each accented letter is a single character.
 */
export function readTypedWords(text: string): string[] {
  const words = text.normalize("NFC").replaceAll("’", "'").toLowerCase().match(WORD) ?? [];
  return words.filter((word) => !NUMBER.test(word));
}
