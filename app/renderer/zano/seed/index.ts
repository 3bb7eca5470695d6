// Shows a wallet's seed: to write it down when the wallet is new, and later, with its keys, on request.
import { createSeedReveal } from "../../lib/seed/seed-reveal.js";
import { renderSeedWordsInto } from "../../lib/seed/seed-words.js";
import { $, setText } from "../../lib/ui/dom.js";
import { currentSession, getSessionPassword, onSessionChange, state } from "../state.js";
import { SECRETS } from "./seed-backup.js";

const SEED_WORD_RE = /^[a-z]+$/;
const MIN_WORDS = 24;
const MAX_WORDS = 26;
/** Over which the wallet program may spread a seed. */
const MAX_LINES = 4;

export interface NewWallet {
  walletFile: string;
  password: string;
  name: string;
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

/** Fills the view in which the user writes the seed down. */
export async function showSeedBackupForWallet(wallet: NewWallet): Promise<void> {
  const { walletFile, password, name } = wallet;
  setText($("seedBackupMeta"), `${name || "Wallet"} · ${walletFile}`);
  setText($("seedBackupStatus"), "");
  $<HTMLInputElement>("seedBackupAck").checked = false;
  $("btnSeedBackupContinue").toggleAttribute("disabled", true);
  renderSeedWordsInto($("seedBackupWords"), []);

  const { output } = await zano.walletShowSeed({ walletFile, password });
  const words = extractSeedWords(output);
  if (!words.length) throw new Error("Could not parse seed phrase output safely.");
  renderSeedWordsInto($("seedBackupWords"), words);
}

export function initSeedViews(): void {
  createSeedReveal({
    secrets: SECRETS,
    fetchSecrets,
    getSessionPassword,
    getWalletFile: () => state.currentWalletFile,
    isPasswordSent: true,
    currentSession,
    onSessionChange,
    pendingLabel: "Loading...",
  });
}

function readWords(line: string): string[] {
  const pieces = line.trim().toLowerCase().split(/\s+/);
  return pieces.every((piece) => SEED_WORD_RE.test(piece)) ? pieces : [];
}

async function fetchSecrets(password: string) {
  const walletFile = state.currentWalletFile || (await zano.getPaths()).walletPath;
  const wallet = { walletFile, password };
  const { output } = await zano.walletShowSeed(wallet);
  const seed = extractSeedWords(output).join(" ");
  const problem = seed ? "" : "Could not parse the seed phrase output.";
  // Each pair of keys takes a run of the wallet program, as the seed did.
  const later = [
    async () => {
      const keys = await zano.walletShowKeys({ ...wallet, power: "view" });
      return { viewSecret: keys.secret, viewPublic: keys.public };
    },
    async () => {
      const keys = await zano.walletShowKeys({ ...wallet, power: "spend" });
      return { spendSecret: keys.secret, spendPublic: keys.public };
    },
  ];
  return { values: { seed, address: state.walletAddress }, later, problem };
}
