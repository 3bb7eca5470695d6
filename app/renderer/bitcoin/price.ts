// The price of one bitcoin in dollars.
import { createCoinPrice } from "../lib/amounts/coin-price.js";

export const {
  getPriceUsd: getBtcPriceUsd,
  getRecentPriceUsd: getRecentBtcPriceUsd,
  isPriceDoubted: isBtcPriceDoubted,
  load: loadBtcPrice,
  keepRecent: keepBtcPriceRecent,
  onChange: onPriceChange,
} = createCoinPrice({
  coin: "bitcoin",
  ticker: "BTC",
  storageKey: "zuderud_eviduv_bitcoin_price",
});
