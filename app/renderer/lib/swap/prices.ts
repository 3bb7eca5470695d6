// What a swap's amounts are worth: the dollar prices of coins that the page has no price of its own for.
import { formatUsd } from "../amounts/dollars.js";
import { createPriceStore } from "../amounts/price-store.js";

const prices = createPriceStore<string>({
  storageKey: "zuderud_eviduv_swap_prices",
  keyOf: String,
  ask: (tickers) => zano.priceTickers(tickers),
  askOther: (ticker) => zano.priceMarket(ticker),
});

export const { isPriceDoubted: isSwapPriceDoubted, load: ensureSwapPrices } = prices;

/** Null without a price from the last few minutes: a wrong figure would be worse than none. */
export function swapPriceUsd(ticker: string): number | null {
  return ticker === "qUSD" ? 1 : prices.getRecentPriceUsd(ticker);
}

/** "≈ $1,234.50", or "" without an amount or a price. This is a rough figure, so it may pass through floating point. */
export function formatApproxUsd(amount: string | number, priceUsd: number | null): string {
  const dollars = Number(amount) * (priceUsd ?? 0);
  if (!Number.isFinite(dollars) || dollars <= 0) return "";
  return formatUsd(dollars, { isRough: true });
}
