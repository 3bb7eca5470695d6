// What a page reads from the rows of a quote list.
import type { SwapQuote, SwapQuoteRow, SwapSide } from "../../../contract/records/swap.js";

/** The best first, and those that can't be chosen last, each as it came. */
export function sortQuotes(rows: readonly SwapQuoteRow[], side: SwapSide): SwapQuoteRow[] {
  const rank = (row: SwapQuoteRow) => {
    const figure = quotedFigure(row, side);
    if (figure === 0) return Infinity;
    return side === "receive" ? figure : -figure;
  };
  // Two infinite ranks have no difference.
  return rows.toSorted((a, b) => rank(a) - rank(b) || 0);
}

/** What the user would get for his amount, or would pay for the one he wants; 0 for a row that can't be chosen. */
export function quotedFigure(row: SwapQuoteRow, side: SwapSide): number {
  if (!row.ok) return 0;
  return Math.max(side === "receive" ? row.amountFrom : row.amountTo, 0);
}

export const UNSUPPORTED_PAIR =
  /no ?such ?pair|nopair|pair.{0,99}(?:inactive|not|unavailable)|not.{0,99}(?:supported|found|available)/is;

/** Whether a row says no more than that its provider doesn't carry the pair. An amount out of bounds says more. */
export function isPairUnsupportedQuote(row?: SwapQuoteRow): boolean {
  if (!row || row.ok || row.min > 0 || row.max > 0) return false;
  return UNSUPPORTED_PAIR.test(row.error);
}

/** "" when the provider names no fee. */
export function quoteFeeText({
  feePct = 0,
  bridgeFee = 0,
  bridgeFeeAsset = "",
}: Pick<SwapQuote, "feePct" | "bridgeFee" | "bridgeFeeAsset">): string {
  if (feePct <= 0) return "";
  const share = `${Number(feePct.toFixed(2))}% fee`;
  if (bridgeFee <= 0) return share;
  const amount = `${bridgeFee.toFixed(2)} ${bridgeFeeAsset.toUpperCase()}`.trim();
  return `${share} · incl. ${amount} flat bridge fee`;
}
