/** Where a phrase with this many words usually comes from, and the way to its money if no wallet here accepts it. */
const ORIGINS: Partial<Record<number, string>> = {
  12: "a Bitcoin or Ethereum wallet's.",
  16: "a Monero wallet's “Polyseed”. The application that they come from can also show 25: restore those.",
  20: "a Trezor backup. Restore it there, and send the money here.",
  24: "a Bitcoin or Ethereum wallet's.",
  25: "a Monero wallet's, or an older Zano wallet's.",
  26: "a Zano wallet's.",
  33: "a Trezor backup. Restore it there, and send the money here.",
};

/** Helps after a seed phrase was refused. Begins with a blank, and is empty for a number that says nothing. */
export function explainWordCount(count: number, accepted: readonly number[] = []): string {
  const origin = ORIGINS[count];
  const hints = [
    origin && ` ${count} words are usually ${origin}`,
    accepted.includes(count - 1) && " The last word may be a passphrase.",
  ];
  return hints.filter(Boolean).join("");
}
