// The price of one XMR in dollars.
import { createCoinPrice } from "../lib/amounts/coin-price.js";

export const {
  /** For showing what an amount is worth. Null if today's price isn't known. */
  getPriceUsd: getXmrPriceUsd,
  /** For turning dollars into a payment. Null if the price is older than 15 minutes. */
  getRecentPriceUsd: getRecentXmrPriceUsd,
  /** A doubted price isn't used to convert dollars into coins until another answer confirms it. */
  isPriceDoubted: isXmrPriceDoubted,
  /** Never throws. */
  load: loadXmrPrice,
  /** For periodic calls. */
  keepRecent: keepXmrPriceRecent,
  /** Called whenever the price has changed. */
  onChange: onPriceChange,
} = createCoinPrice({
  coin: "monero",
  ticker: "XMR",
  storageKey: "zuderud_eviduv_monero_price",
});
