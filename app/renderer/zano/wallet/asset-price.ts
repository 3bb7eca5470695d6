// The dollar prices that the page knows for an asset.
import { approxWorth } from "../../lib/amounts/dollars.js";
import { getRecentUsd, getTodaysUsd } from "../../lib/amounts/known-price.js";
import { state } from "../state.js";

/** For showing what an amount is worth. Null if today's price isn't known. */
export function getAssetPriceUsd(ticker: string): number | null {
  return ticker === "qUSD" ? 1 : getTodaysUsd(state.usdPrices?.[ticker]);
}

/** For turning dollars into a payment. Null if the price is older than 15 minutes. */
export function getRecentAssetPriceUsd(ticker: string): number | null {
  return ticker === "qUSD" ? 1 : getRecentUsd(state.usdPrices?.[ticker]);
}

/** A doubted price isn't used to convert dollars into coins until another answer confirms it. */
export function isAssetPriceDoubted(ticker: string): boolean {
  return Boolean(state.usdPrices?.[ticker]?.doubted);
}

/** Returns "" if the price or the decimals are unknown: no figure is better than an old or wrong one. */
export function describeWorth(
  atomic: bigint,
  decimalPoint: number | undefined,
  ticker: string,
): string {
  if (decimalPoint === undefined) return "";
  return approxWorth(atomic, decimalPoint, getAssetPriceUsd(ticker));
}
