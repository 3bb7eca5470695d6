// What a swap's amounts are worth: the dollar prices of coins that the page has no price of its own for.
import { formatUsd } from "../amounts/dollars.js";
import { createPriceStore } from "../amounts/price-store.js";

/** An amount in coins, and what one of them costs. */
interface PricedAmount {
  amount: string | number;
  priceUsd: number | null;
}

/** Fees and a moving price take less from most swaps. */
const NOTED_LOSS_PCT = 10;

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

/** Tells the user that a swap costs much more than it brings; "" if it doesn't, and while that isn't known. */
export function describeLoss(sent: PricedAmount, received: PricedAmount): string {
  const [cost, payout] = [sent, received].map(
    ({ amount, priceUsd }) => Number(amount) * (priceUsd ?? 0),
  ) as [number, number];
  if (!(cost > 0) || !(payout > 0)) return "";
  const lossPct = 100 - (payout * 100) / cost;
  if (lossPct < NOTED_LOSS_PCT) return "";
  return `This swap pays out ${Math.min(Math.round(lossPct), 99)}% less than what you send is worth.`;
}
