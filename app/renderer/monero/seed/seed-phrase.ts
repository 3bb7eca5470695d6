// A first look at a seed phrase. Whether its words are on one of Monero's lists and fit together, the wallet
// program says.

const SEED_WORDS = 25;
/** Lojban's words have apostrophes, other languages' letters of any script. */
const WORD = /[\p{L}\p{M}\p{N}_]+(?:'[\p{L}\p{M}]+)*/gu;

/** In lower case with single blanks, whatever stood between the words. The program's lists are composed. */
function normalizeSeed(seed: string): string {
  const words = seed.normalize("NFC").replaceAll("’", "'").toLowerCase().match(WORD) ?? [];
  return words.join(" ");
}

/** Answers the phrase as the wallet program takes it. Fails with what to tell the user. */
export function validateSeed(seed: string): string {
  const phrase = normalizeSeed(seed);
  const count = phrase ? phrase.split(" ").length : 0;
  if (count === SEED_WORDS) return phrase;
  throw new Error(`Monero seed phrase must be ${SEED_WORDS} words. You entered ${count}.`);
}
