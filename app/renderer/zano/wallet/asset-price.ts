// What the page knows of an asset's worth, in dollars. Only to be shown.
import { formatUsd } from "../../lib/amounts/number-text.js";
import { atomicToUsd } from "../../lib/send/send-amount.js";
import { state } from "../state.js";

/** Null where there is no price. */
export function getAssetPriceUsd(ticker: string): number | null {
  if (ticker === "qUSD") return 1;
  const price = state.usdPrices?.[ticker]?.usd ?? 0;
  return price > 0 ? price : null;
}

/** Answers "" where there is no price, or no decimals: no figure is better than an old or a wrong one. */
export function describeWorth(
  atomic: bigint,
  decimalPoint: number | undefined,
  ticker: string,
): string {
  const price = getAssetPriceUsd(ticker);
  if (price === null || decimalPoint === undefined) return "";
  return `≈ ${formatUsd(atomicToUsd(atomic, decimalPoint, price))}`;
}
