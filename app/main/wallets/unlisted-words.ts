import { type Chain, NETWORKS } from "../../contract/networks.js";
import { explainWordCount } from "../../contract/seed-lengths.js";

export const WRONG_ORDER =
  "These words exist, but don't belong together. Perhaps two are exchanged, or they were written down by columns: this application shows them in rows.";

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

/** Why the network's wallet program may have refused a seed phrase, which it doesn't say. */
export function explainRefusedSeed(
  chain: Chain,
  seed: string,
  isListed: (word: string) => boolean,
): string {
  const words = seed.split(" ");
  if (!isMostlyListed(words, isListed)) {
    return `Most of these words aren't on ${NETWORKS[chain].name}'s English word list. Check their spelling, and whether they belong to a wallet on another network.${explainWordCount(words.length)}`;
  }
  return describeUnlistedWords(words, isListed) ?? WRONG_ORDER;
}
