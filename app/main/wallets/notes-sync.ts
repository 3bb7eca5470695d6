// Notes of a Zano wallet are shared under keys made from its view secret. The keys live here, in memory
// only, with what keeps such secrets out of messages and the wallet program's one-shot runs in line.
import { normalizeWalletPath } from "./wallet-path.js";

interface NotesKeys {
  encKey: Uint8Array;
}

const keysByWallet = new Map<string, NotesKeys>();

/** Forgets the keys of one wallet, and tells whether there were any, or those of every wallet. */
export function wipeKeys(walletFile?: string): boolean {
  const wallets = walletFile ? [normalizeWalletPath(walletFile)] : [...keysByWallet.keys()];
  for (const wallet of wallets) keysByWallet.get(wallet)?.encKey.fill(0);
  const wiped = wallets.filter((wallet) => keysByWallet.delete(wallet));
  return !walletFile || wiped.length > 0;
}

/** Takes keys and seed phrases out of what a wallet program printed. */
export function redactKeyMaterial(text: string | null | undefined): string {
  return (text ?? "")
    .replace(/\b(secret|public)\s*:\s*[0-9a-f]{64,}\b/gi, "$1: [redacted]")
    .replace(/\b[0-9a-f]{64,}\b/gi, "[redacted]")
    .replace(/\b[a-z]+(?:\s+[a-z]+){24,}\b/g, "[redacted]");
}

let lastOneShot: Promise<unknown> = Promise.resolve();

/** Runs one task after the other, whatever became of the earlier ones: each opens its wallet file alone. */
export function serializeOneShot<T>(task: () => Promise<T>): Promise<T> {
  const run = lastOneShot.then(task);
  // Without its answer, which may be a seed phrase and would stay until the next run.
  lastOneShot = run.then(
    () => {},
    () => {},
  );
  return run;
}
