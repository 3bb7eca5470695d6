// The price of one XMR in dollars.
import { createCoinPrice } from "../lib/amounts/coin-price.js";

export const {
  /** For what an amount is worth. Null while today's price isn't known. */
  getPriceUsd: getXmrPriceUsd,
  /** For dollars that are to be paid. Null when it is older than 15 minutes. */
  getRecentPriceUsd: getRecentXmrPriceUsd,
  /** Dollars can't be turned into coins until another answer agrees. */
  isPriceDoubted: isXmrPriceDoubted,
  /** Never fails. */
  load: loadXmrPrice,
  /** For periodic calls. */
  keepRecent: keepXmrPriceRecent,
  /** Called whenever there is another price. */
  onChange: onPriceChange,
} = createCoinPrice({
  coin: "monero",
  ticker: "XMR",
  storageKey: "zuderud_eviduv_monero_price",
});
