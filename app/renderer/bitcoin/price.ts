// The price of one bitcoin in dollars.
import { createCoinPrice } from "../lib/amounts/coin-price.js";

export const {
  /** For what an amount is worth. Null while today's price isn't known. */
  getPriceUsd: getBtcPriceUsd,
  /** For dollars that are to be paid. Null when it is older than 15 minutes. */
  getRecentPriceUsd: getRecentBtcPriceUsd,
  /** Dollars can't be turned into coins until another answer agrees. */
  isPriceDoubted: isBtcPriceDoubted,
  /** Never fails. */
  load: loadBtcPrice,
  /** For periodic calls. */
  keepRecent: keepBtcPriceRecent,
  /** Called whenever there is another price. */
  onChange: onPriceChange,
} = createCoinPrice({
  coin: "bitcoin",
  ticker: "BTC",
  storageKey: "zuderud_eviduv_bitcoin_price",
});
