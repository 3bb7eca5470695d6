// How much of the wallet can't be spent yet, and for how long.
import {
  CONFIRMATION_THRESHOLD,
  ZANO_BLOCK_SECONDS,
  ZANO_DISPLAY_DECIMALS,
} from "../../constants.js";
import { state } from "../../state.js";
import { computePortfolioUsdTotal, describeAsset, getLocked, toAmountText } from "./holdings.js";

export interface LockedSummary {
  pctText: string;
  /** Short lines: the popup is narrow. */
  tooltip: string;
  ariaLabel: string;
  /** Towards the moment when all is free, from 0 to 1. */
  progress: number;
}

const SHOWN_AMOUNTS = 2;
const MINUTE_MS = 60_000;

/** Null when nothing is locked. */
export function computeLockedSummary(): LockedSummary | null {
  const amounts = listLockedAmounts();
  if (!amounts.length) return null;
  const more = amounts.length - SHOWN_AMOUNTS;
  const pctText = computeLockedShare();
  const lines = [
    `${pctText || "Part"} of balance locked`,
    amounts.slice(0, SHOWN_AMOUNTS).join(" · ") + (more > 0 ? ` +${more} more` : ""),
  ];

  let progress = 0;
  const { blocksRemaining = 0, computedAtMs = 0 } = state.lockedUnlock ?? {};
  if (blocksRemaining > 0) {
    const confirmations = CONFIRMATION_THRESHOLD - blocksRemaining;
    lines.push(
      `Unlocks ${formatUnlockEta(blocksRemaining, computedAtMs)}`,
      `${confirmations} of ${CONFIRMATION_THRESHOLD} confirmations`,
    );
    progress = Math.min(Math.max(confirmations / CONFIRMATION_THRESHOLD, 0), 1);
  }
  return { pctText, tooltip: lines.join("\n"), ariaLabel: lines.join(". "), progress };
}

function listLockedAmounts(): string[] {
  return [...state.balancesById]
    .filter(([, entry]) => getLocked(entry) > 0n)
    .map(([assetId, entry]) => {
      const amount = toAmountText(assetId, getLocked(entry), ZANO_DISPLAY_DECIMALS);
      return `${amount} ${describeAsset(assetId).ticker}`;
    });
}

/** Of the portfolio's value; empty when everything locked is without a price. */
function computeLockedShare(): string {
  const locked = computePortfolioUsdTotal(getLocked).total;
  const { total } = computePortfolioUsdTotal();
  if (locked <= 0) return "";
  const pct = (locked / total) * 100;
  if (pct < 1) return "<1%";
  if (pct >= 99.5) return locked >= total ? "100%" : "99%";
  return `${Math.round(pct)}%`;
}

export function formatUnlockEta(blocksRemaining: number, sampledAt: number): string {
  const elapsed = Math.max(Date.now() - sampledAt, 0);
  const remaining = blocksRemaining * ZANO_BLOCK_SECONDS * 1000 - elapsed;
  if (remaining >= MINUTE_MS) return `in ~${Math.round(remaining / MINUTE_MS)} min`;
  return remaining > 0 ? "in under a minute" : "any moment now";
}
