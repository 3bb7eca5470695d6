// Dollar prices of the Zano page's assets, by ticker.
import { ZANO_EXPLORER_URL } from "../../../contract/build-settings.js";
import { fetchWhole } from "../../../contract/fetch-whole.js";
import { getAssetsFor } from "../../../contract/zano-assets.js";
import { approxWorth } from "../../lib/amounts/dollars.js";
import { type Price, readPrice } from "../../lib/amounts/known-price.js";
import { createPriceStore } from "../../lib/amounts/price-store.js";

const REQUEST_TIMEOUT_MS = 8000;
const MAX_STORED_AGE_MS = 15 * 60_000;
/** The assets that the explorer prices: coins of other networks, with an X behind their tickers. */
const WRAPPED_ASSETS = new Map(getAssetsFor("price").map(({ id, ticker }) => [ticker, id]));

const prices = createPriceStore<string>({
  storageKey: "zano_wallet_last_prices_v3",
  maxStoredAgeMs: MAX_STORED_AGE_MS,
  keyOf: String,
  async ask([ticker = ""]) {
    const assetId = WRAPPED_ASSETS.get(ticker);
    const price = assetId ? await fetchAssetPrice(assetId) : await zano.priceZano();
    return price ? { [ticker]: price } : {};
  },
  async askOther(ticker) {
    if (ticker === "ZANO") return (await zano.priceTickers([ticker]))[ticker];
    return zano.priceMarket(ticker.replace(/X$/, ""));
  },
});

export const { isPriceDoubted: isAssetPriceDoubted, onChange: onPriceChange } = prices;

/** The price for showing what an amount is worth. Null if today's price isn't known. */
export function getAssetPriceUsd(ticker: string): number | null {
  return ticker === "qUSD" ? 1 : prices.getPriceUsd(ticker);
}

/** The price for turning dollars into a payment. Null if it is older than 15 minutes. */
export function getRecentAssetPriceUsd(ticker: string): number | null {
  return ticker === "qUSD" ? 1 : prices.getRecentPriceUsd(ticker);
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

/** Asks for ZANO's price every time, and for the others when they are due. Never throws. */
export async function refreshPrices(): Promise<void> {
  const wrapped = [...WRAPPED_ASSETS.keys()];
  await Promise.all([prices.renew(["ZANO"]), ...wrapped.map((ticker) => prices.load([ticker]))]);
}

async function fetchAssetPrice(assetId: string): Promise<Price | null> {
  const address = `${ZANO_EXPLORER_URL}/api/price?asset_id=${assetId}`;
  const response = await fetchWhole(address, { timeoutMs: REQUEST_TIMEOUT_MS });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const { success, data } = (await response.json()) as { success?: boolean; data?: unknown };
  const price = success === true && readPrice(data);
  return price ? { usd: price.usd, fetchedAt: Date.now() } : null;
}
