// The dollar price of a network's own coin.
import { fetchPrices } from "./price-source.js";
import { createPriceStore } from "./price-store.js";

interface CoinPriceOptions {
  /** The source's name for the coin, such as "bitcoin". */
  coin: string;
  ticker: string;
  storageKey: string;
}

/** How often the price is checked while a wallet is open. */
const RENEW_GAP_MS = 60_000;

export function createCoinPrice({ coin, ticker, storageKey }: CoinPriceOptions) {
  const prices = createPriceStore<string>({
    storageKey,
    keyOf: String,
    ask: () => fetchPrices("price", { ids: coin }),
    askOther: () => zano.priceMarket(ticker),
  });
  return {
    getPriceUsd: () => prices.getPriceUsd(coin),
    getRecentPriceUsd: () => prices.getRecentPriceUsd(coin),
    isPriceDoubted: () => prices.isPriceDoubted(coin),
    load: () => prices.load([coin]),
    /** Can be called often, so that a wallet's value doesn't stay at its opening price. */
    keepRecent: () => void prices.load([coin], RENEW_GAP_MS),
    onChange: prices.onChange,
  };
}
