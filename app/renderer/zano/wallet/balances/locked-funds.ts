// How much of the wallet can't be spent yet, and for how long.
import { describeLockedFunds, describeShare } from "../../../lib/amounts/locked-funds.js";
import type { BalanceBadge } from "../../../lib/page/balance-badge.js";
import {
  CONFIRMATION_THRESHOLD,
  ZANO_BLOCK_SECONDS,
  ZANO_DISPLAY_DECIMALS,
} from "../../constants.js";
import { state } from "../../state.js";
import {
  computePortfolioUsdTotal,
  describeAsset,
  getLocked,
  isPortfolioKnown,
  toAmountText,
} from "./holdings.js";

const SHOWN_AMOUNTS = 2;

/** Returns null if nothing is locked. */
export function computeLockedSummary(): BalanceBadge | null {
  const amounts = listLockedAmounts();
  if (!amounts.length) return null;
  const { blocksRemaining = 0, computedAtMs = 0 } = state.lockedUnlock ?? {};
  const more = amounts.length - SHOWN_AMOUNTS;
  return describeLockedFunds({
    share: computeLockedShare(),
    amount: amounts.slice(0, SHOWN_AMOUNTS).join(" · ") + (more > 0 ? ` +${more} more` : ""),
    threshold: CONFIRMATION_THRESHOLD,
    blocksRemaining,
    computedAtMs,
    blockSeconds: ZANO_BLOCK_SECONDS,
  });
}

function listLockedAmounts(): string[] {
  return [...state.balancesById]
    .filter(([, entry]) => getLocked(entry) > 0n)
    .map(([assetId, entry]) => {
      const amount = toAmountText(assetId, getLocked(entry), ZANO_DISPLAY_DECIMALS);
      return `${amount} ${describeAsset(assetId).ticker}`;
    });
}

/** The locked share of the portfolio's value, or "" if that isn't known or nothing that is locked has a price. */
function computeLockedShare(): string {
  if (!isPortfolioKnown()) return "";
  const locked = computePortfolioUsdTotal(getLocked).total;
  return locked > 0 ? describeShare(locked, computePortfolioUsdTotal().total) : "";
}
