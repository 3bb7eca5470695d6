// The price of one bitcoin in dollars.
import { createCoinPrice } from "../lib/amounts/coin-price.js";

export const {
  /** Of any age, for hints. Null while none is known. */
  getPriceUsd: getBtcPriceUsd,
  /** For dollars that are to be paid. Null when it is older than 15 minutes. */
  getRecentPriceUsd: getRecentBtcPriceUsd,
  /** Never fails. */
  load: loadBtcPrice,
  /** Called whenever there is another price. */
  onChange: onPriceChange,
} = createCoinPrice({ coin: "bitcoin", storageKey: "zuderud_eviduv_bitcoin_price" });
