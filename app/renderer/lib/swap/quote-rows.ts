// Sorts and interprets the rows of a quote list.
import type { SwapQuote, SwapQuoteRow, SwapSide } from "../../../contract/records/swap.js";

/** A row that contains an offer. */
export type GoodQuote = Extract<SwapQuoteRow, { ok: true }>;

/** Best first. `costOf` returns what a quote costs on top of its figure, in the same asset. */
export function sortQuotes(
  rows: readonly GoodQuote[],
  side: SwapSide,
  costOf: (row: GoodQuote) => number,
): GoodQuote[] {
  const rank = (row: GoodQuote) =>
    costOf(row) + (side === "receive" ? row.amountFrom : -row.amountTo);
  return rows.toSorted((a, b) => rank(a) - rank(b));
}

/**
 * What the user would get for their amount, or would pay for the amount they want; 0 for a row that can't be
 * chosen.
 */
export function quotedFigure(row: SwapQuoteRow, side: SwapSide): number {
  if (!row.ok) return 0;
  return Math.max(side === "receive" ? row.amountFrom : row.amountTo, 0);
}

/** Whether a row only says that its provider doesn't support the pair. An amount out of bounds says more. */
export function isPairUnsupportedQuote(row?: SwapQuoteRow): boolean {
  if (!row || row.ok || row.min > 0 || row.max > 0) return false;
  return row.refusal === "pair";
}

/** "" if the provider states no fee. */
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
