// What the page knows of an asset's worth, in dollars.
import { approxWorth } from "../../lib/amounts/dollars.js";
import { getRecentUsd, getTodaysUsd } from "../../lib/amounts/known-price.js";
import { state } from "../state.js";

/** For what an amount is worth. Null while today's price isn't known. */
export function getAssetPriceUsd(ticker: string): number | null {
  return ticker === "qUSD" ? 1 : getTodaysUsd(state.usdPrices?.[ticker]);
}

/** For dollars that are to be paid. Null when it is older than 15 minutes. */
export function getRecentAssetPriceUsd(ticker: string): number | null {
  return ticker === "qUSD" ? 1 : getRecentUsd(state.usdPrices?.[ticker]);
}

/** Dollars can't be turned into coins until another answer agrees. */
export function isAssetPriceDoubted(ticker: string): boolean {
  return Boolean(state.usdPrices?.[ticker]?.doubted);
}

/** Answers "" where there is no price, or no decimals: no figure is better than an old or a wrong one. */
export function describeWorth(
  atomic: bigint,
  decimalPoint: number | undefined,
  ticker: string,
): string {
  if (decimalPoint === undefined) return "";
  return approxWorth(atomic, decimalPoint, getAssetPriceUsd(ticker));
}
