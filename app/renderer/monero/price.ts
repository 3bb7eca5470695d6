// The price of one XMR in dollars.
import { createCoinPrice } from "../lib/amounts/coin-price.js";

export const {
  getPriceUsd: getXmrPriceUsd,
  getRecentPriceUsd: getRecentXmrPriceUsd,
  isPriceDoubted: isXmrPriceDoubted,
  load: loadXmrPrice,
  keepRecent: keepXmrPriceRecent,
  onChange: onPriceChange,
} = createCoinPrice({
  coin: "monero",
  ticker: "XMR",
  storageKey: "zuderud_eviduv_monero_price",
});
