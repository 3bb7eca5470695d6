// The price of one ether in dollars.
import { createCoinPrice } from "../lib/amounts/coin-price.js";

export const {
  /** Of any age, for hints. Null while none is known. */
  getPriceUsd: getEthPriceUsd,
  /** For dollars that are to be paid. Null when it is older than 15 minutes. */
  getRecentPriceUsd: getRecentEthPriceUsd,
  /** Never fails. */
  load: loadEthPrice,
  /** Called whenever there is another price. */
  onChange: onPriceChange,
} = createCoinPrice({ coin: "ethereum", storageKey: "zuderud_eviduv_ethereum_price" });
