// The price of one bitcoin in dollars.
import { createCoinPrice } from "../lib/amounts/coin-price.js";

export const {
  /** For showing what an amount is worth. Null if today's price isn't known. */
  getPriceUsd: getBtcPriceUsd,
  /** For turning dollars into a payment. Null if the price is older than 15 minutes. */
  getRecentPriceUsd: getRecentBtcPriceUsd,
  /** A doubted price isn't used to convert dollars into coins until another answer confirms it. */
  isPriceDoubted: isBtcPriceDoubted,
  /** Never throws. */
  load: loadBtcPrice,
  /** For periodic calls. */
  keepRecent: keepBtcPriceRecent,
  /** Called whenever the price has changed. */
  onChange: onPriceChange,
} = createCoinPrice({
  coin: "bitcoin",
  ticker: "BTC",
  storageKey: "zuderud_eviduv_bitcoin_price",
});
