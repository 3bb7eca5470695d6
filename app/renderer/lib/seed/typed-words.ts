// Reads a seed phrase as it was typed or pasted.

/** Lojban's words have apostrophes, other languages' letters of any script. */
const WORD = /[\p{L}\p{M}\p{N}_]+(?:'[\p{L}\p{M}]+)*/gu;
const NUMBER = /^\p{N}+$/u;

/**
 * In lower case, without the numbers of a numbered list and whatever else stood between the words. The wallet
 * programs' lists have each accented letter as one character.
 */
export function readTypedWords(text: string): string[] {
  const words = text.normalize("NFC").replaceAll("’", "'").toLowerCase().match(WORD) ?? [];
  return words.filter((word) => !NUMBER.test(word));
}
