// How long a wallet leaves the notes server alone after a failure. Each further failure doubles the
// time.
import { normalizeWalletPath } from "../wallet-path.js";

const BACKOFF_MIN_MS = 15_000;
const BACKOFF_MAX_MS = 120_000;

/** `until` is in `performance.now()` time, which doesn't jump when the clock is set. */
const backoffs = new Map<string, { until: number; delayMs: number }>();

export function backoffRemainingMs(walletFile: string): number {
  const { until = 0 } = backoffs.get(normalizeWalletPath(walletFile)) ?? {};
  return Math.max(0, until - performance.now());
}

export function growBackoff(walletFile: string): void {
  const wallet = normalizeWalletPath(walletFile);
  const last = backoffs.get(wallet)?.delayMs ?? BACKOFF_MIN_MS / 2;
  const delayMs = Math.min(2 * last, BACKOFF_MAX_MS);
  backoffs.set(wallet, { until: performance.now() + delayMs, delayMs });
}

/** Without a wallet, clears the backoff of every one. */
export function clearBackoff(walletFile?: string): void {
  if (walletFile) backoffs.delete(normalizeWalletPath(walletFile));
  else backoffs.clear();
}
