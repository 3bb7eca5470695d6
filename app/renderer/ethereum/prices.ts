// The dollar prices of ether and tokens.
import type { EthereumToken } from "../../contract/records/ethereum.js";
import { createCoinPrice } from "../lib/amounts/coin-price.js";
import { createTokenPrices } from "./token-prices.js";

const ether = createCoinPrice({
  coin: "ethereum",
  ticker: "ETH",
  storageKey: "zuderud_eviduv_ethereum_price",
});
const tokens = createTokenPrices("zuderud_eviduv_ethereum_token_prices");

export const {
  /** For showing what an amount is worth. Null if today's price isn't known. */
  getPriceUsd: getEthPriceUsd,
  /** For turning dollars into a payment. Null if the price is older than 15 minutes. */
  getRecentPriceUsd: getRecentEthPriceUsd,
  /** A doubted price isn't used to convert dollars into coins until another answer confirms it. */
  isPriceDoubted: isEthPriceDoubted,
  /** Never throws. */
  load: loadEthPrice,
} = ether;

export const {
  /** These work as for ether. */
  getPriceUsd: tokenPriceUsd,
  getRecentPriceUsd: getRecentTokenPriceUsd,
  isPriceDoubted: isTokenPriceDoubted,
  /** Only asks for tokens without a recent price. Never throws. */
  load: ensureTokenPrices,
} = tokens;

/** For hints: a stablecoin without a price counts as one dollar. */
export function assetPriceUsd(token: EthereumToken): number | null {
  return tokenPriceUsd(token) ?? peggedPriceUsd(token);
}

/** Also null for a stablecoin that may have lost its peg. */
export function peggedPriceUsd(token: EthereumToken): number | null {
  return token.stable && !isTokenPriceDoubted(token) ? 1 : null;
}

/** Called whenever a price has changed. */
export function onPriceChange(listener: () => void): void {
  ether.onChange(listener);
  tokens.onChange(listener);
}

/** Called with each update of the balances, so that their value doesn't stay at the wallet's opening prices. */
export function renewPrices(held: readonly EthereumToken[]): void {
  void ensureTokenPrices(held);
  ether.keepRecent();
}
