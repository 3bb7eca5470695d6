// What a page reads from the rows of a quote list.
import type { SwapQuote, SwapQuoteRow, SwapSide } from "../../../bridge/records/swap.js";

/** The best first, and those that can't be used last, each as it came. */
export function sortQuotes(rows: readonly SwapQuoteRow[], side: SwapSide): SwapQuoteRow[] {
  const rank = (row: SwapQuoteRow) => {
    const figure = quotedFigure(row, side);
    return side === "receive" ? -figure || -Infinity : figure;
  };
  return rows.toSorted((a, b) => {
    const usable = Number(isUsable(b, side)) - Number(isUsable(a, side));
    // Two infinite ranks have no difference.
    return usable || (rank(a) === rank(b) ? 0 : rank(b) - rank(a));
  });
}

/** What the user would get for his amount, or would pay for the one he wants; 0 when that isn't told. */
export function quotedFigure(row: SwapQuoteRow, side: SwapSide): number {
  const { amountFrom, amountTo } = row as Partial<SwapQuote>;
  return Number(side === "receive" ? amountFrom : amountTo) || 0;
}

function isUsable(row: SwapQuoteRow, side: SwapSide): boolean {
  return row.ok && quotedFigure(row, side) > 0;
}

const UNSUPPORTED_PAIR =
  /no ?such ?pair|nopair|pair.*(?:inactive|not|unavailable)|not.*(?:supported|found|available)/is;

/** Whether a row says no more than that its provider doesn't carry the pair. An amount out of bounds says more. */
export function isPairUnsupportedQuote(row?: SwapQuoteRow): boolean {
  if (!row || row.ok || row.min > 0 || row.max > 0) return false;
  return UNSUPPORTED_PAIR.test(row.error);
}

/** "" when the provider names no fee. */
export function quoteFeeText(
  row: Pick<SwapQuote, "feePct" | "bridgeFee" | "bridgeFeeAsset">,
): string {
  const percent = Number(row.feePct) || 0;
  if (percent <= 0) return "";
  const share = `${Number(percent.toFixed(2))}% fee`;
  const flat = Number(row.bridgeFee) || 0;
  if (flat <= 0) return share;
  const amount = [flat.toFixed(2), row.bridgeFeeAsset?.toUpperCase()].filter(Boolean).join(" ");
  return `${share} · incl. ${amount} flat bridge fee`;
}
