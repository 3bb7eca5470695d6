// The seed of a Zano wallet, which the wallet program only prints.

const SEED_WORD_RE = /^[a-z]+$/;
const MIN_WORDS = 24;
const MAX_WORDS = 26;
/** Over which the wallet program may spread a seed. */
const MAX_LINES = 4;

/** Throws with what to tell the user. */
export async function readZanoSeed(wallet: {
  walletFile: string;
  password: string;
}): Promise<string[]> {
  const { output } = await zano.walletShowSeed(wallet);
  const words = extractSeedWords(output);
  if (!words.length) throw new Error("Could not parse seed phrase output safely.");
  return words;
}

/**
 * The seed in what the wallet program printed, or nothing where more than one could be meant. A line
 * that holds anything but words lends none to a seed.
 */
export function extractSeedWords(stdoutText: string): string[] {
  const lines = stdoutText.split("\n").map(readWords);
  const candidates = new Set<string>();
  for (const start of lines.keys()) {
    const words: string[] = [];
    for (const line of lines.slice(start, start + MAX_LINES)) {
      if (words.length && !line.length) break;
      words.push(...line);
      if (words.length >= MIN_WORDS && words.length <= MAX_WORDS) candidates.add(words.join(" "));
    }
  }
  const [seed, other] = candidates;
  return seed && !other ? seed.split(" ") : [];
}

function readWords(line: string): string[] {
  const pieces = line.trim().toLowerCase().split(/\s+/);
  return pieces.every((piece) => SEED_WORD_RE.test(piece)) ? pieces : [];
}
