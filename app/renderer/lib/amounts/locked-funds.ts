// How much of a wallet can't be spent yet, and for how long.
import type { BalanceBadge } from "../page/balance-badge.js";

export interface Unlocking {
  /** Until the last of the locked funds unlock. */
  blocksRemaining: number;
  /** When `blocksRemaining` was counted. */
  computedAtMs: number;
  blockSeconds: number;
}

interface LockedFunds extends Unlocking {
  /** The locked share of the balance, as text; "" if unknown. */
  share: string;
  amount: string;
  /** Confirmations after which the last of the funds unlock. */
  threshold: number;
}

const MINUTE_MS = 60_000;

export function describeLockedFunds(funds: LockedFunds): BalanceBadge {
  const { share, amount, threshold, blocksRemaining } = funds;
  const lines = [`${share || "Part"} of balance locked`, amount];
  if (blocksRemaining <= 0) return { text: share, lines };
  const confirmations = threshold - blocksRemaining;
  lines.push(`Unlocks ${formatUnlockEta(funds)}`, `${confirmations} of ${threshold} confirmations`);
  return { text: share, lines, progress: Math.min(Math.max(confirmations / threshold, 0), 1) };
}

/** In percent, never rounded to 0 or 100. */
export function describeShare<Amount extends number | bigint>(part: Amount, whole: Amount): string {
  if (part >= whole) return "100%";
  const percent = (Number(part) * 100) / Number(whole);
  return percent < 1 ? "<1%" : `${Math.min(Math.round(percent), 99)}%`;
}

export function formatUnlockEta({
  blocksRemaining,
  computedAtMs,
  blockSeconds,
}: Unlocking): string {
  const elapsed = Math.max(Date.now() - computedAtMs, 0);
  const remaining = blocksRemaining * blockSeconds * 1000 - elapsed;
  if (remaining >= MINUTE_MS) return `in ~${Math.round(remaining / MINUTE_MS)} min`;
  return remaining > 0 ? "in under a minute" : "any moment now";
}
