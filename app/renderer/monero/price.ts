// The price of one XMR in dollars.
import { createCoinPrice } from "../lib/amounts/coin-price.js";

export const {
  /** Of any age, for hints. Null while none is known. */
  getPriceUsd: getXmrPriceUsd,
  /** For dollars that are to be paid. Null when it is older than 15 minutes. */
  getRecentPriceUsd: getRecentXmrPriceUsd,
  /** Never fails. */
  load: loadXmrPrice,
  /** For periodic calls. */
  keepRecent: keepXmrPriceRecent,
  /** Called whenever there is another price. */
  onChange: onPriceChange,
} = createCoinPrice({ coin: "monero", storageKey: "zuderud_eviduv_monero_price" });
