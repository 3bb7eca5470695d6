// Reads a seed phrase that was typed or pasted.

/** Lojban's words contain apostrophes, and other languages have letters of any script. */
const PIECE = /[\p{L}\p{M}\p{N}_]+(?:'[\p{L}\p{M}]+)*/gu;
/** The letters of a Turkish keyboard's two keys for I, in lower case. */
const TURKISH_I = /ı|i\u0307/g;
const NUMBER = /^\p{N}+$/u;
const NUMBERED_WORD = /^(\p{N}+)(\P{N}.*)$/u;

/**
 * Returns the words in lower case, without anything else between them. A numbered list may have several columns, so its
 * words come in the order of their numbers. In the wallet programs' word lists, each accented letter is a single
 * character, but copies from a PDF may also have one for "fi".
 */
export function readTypedWords(text: string): string[] {
  const plain = text.normalize("NFKC").replaceAll("’", "'").toLowerCase().replace(TURKISH_I, "i");
  const pieces = plain.match(PIECE) ?? [];
  return readNumberedList(pieces) ?? pieces.filter((piece) => !NUMBER.test(piece));
}

/** Returns null unless each word follows its own number, and the numbers are 1 to the last without a gap. */
function readNumberedList(pieces: readonly string[]): string[] | null {
  const parts = pieces.flatMap((piece) => NUMBERED_WORD.exec(piece)?.slice(1) ?? [piece]);
  if (parts.some((part, at) => NUMBER.test(part) !== (at % 2 === 0))) return null;
  const words = new Map<number, string>();
  for (let at = 1; at < parts.length; at += 2) words.set(Number(parts[at - 1]), parts[at]!);
  const ordered = Array.from({ length: parts.length / 2 }, (_, at) => words.get(at + 1));
  return ordered.every((word) => word !== undefined) ? ordered : null;
}
