const list = new Intl.ListFormat("en");

/** Names the words of a phrase that aren't on the English list, as a sentence; null when all of them are. */
export function describeUnlistedWords(
  words: readonly string[],
  isListed: (word: string) => boolean,
): string | null {
  const unlisted = words.flatMap((word, at) => (isListed(word) ? [] : `${at + 1} (“${word}”)`));
  if (!unlisted.length) return null;
  return unlisted.length === 1
    ? `Word ${unlisted[0]} isn't on the English word list. Check its spelling.`
    : `Words ${list.format(unlisted)} aren't on the English word list. Check their spelling.`;
}

/** False for a phrase in another language, where listing its words wouldn't help. */
export function isMostlyListed(
  words: readonly string[],
  isListed: (word: string) => boolean,
): boolean {
  return words.filter(isListed).length > words.length / 2;
}

/** Null if every word is listed, and for a phrase that seems to be in another language. */
export function nameMisspelledWords(
  words: readonly string[],
  isListed: (word: string) => boolean,
): string | null {
  return isMostlyListed(words, isListed) ? describeUnlistedWords(words, isListed) : null;
}
