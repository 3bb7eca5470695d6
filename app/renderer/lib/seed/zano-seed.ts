// Reads the seed of a Zano wallet, which the wallet program only prints.

const SEED_WORD_RE = /^[a-z]+$/;
const MIN_WORDS = 24;
const MAX_WORDS = 26;
/** The most lines over which the wallet program spreads a seed. */
const MAX_LINES = 4;

/** Throws with the message for the user. */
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
 * Finds the seed in the wallet program's output. Returns nothing if there is more than one
 * candidate. Words count only on lines that contain nothing else.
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
