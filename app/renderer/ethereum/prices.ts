// What one ether and one of each token are worth in dollars.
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
  /** For what an amount is worth. Null while today's price isn't known. */
  getPriceUsd: getEthPriceUsd,
  /** For dollars that are to be paid. Null when it is older than 15 minutes. */
  getRecentPriceUsd: getRecentEthPriceUsd,
  /** Dollars can't be turned into coins until another answer agrees. */
  isPriceDoubted: isEthPriceDoubted,
  /** Never fails. */
  load: loadEthPrice,
} = ether;

export const {
  /** As for ether. */
  getPriceUsd: tokenPriceUsd,
  getRecentPriceUsd: getRecentTokenPriceUsd,
  isPriceDoubted: isTokenPriceDoubted,
  /** Asks only for those without a recent price. Never fails. */
  load: ensureTokenPrices,
} = tokens;

/** For hints: without a price, a token that stands for dollars counts as one. */
export function assetPriceUsd(token: EthereumToken): number | null {
  return tokenPriceUsd(token) ?? peggedPriceUsd(token);
}

/** Null also for a token that may have lost its peg. */
export function peggedPriceUsd(token: EthereumToken): number | null {
  return token.stable && !isTokenPriceDoubted(token) ? 1 : null;
}

/** Called whenever there is another price. */
export function onPriceChange(listener: () => void): void {
  ether.onChange(listener);
  tokens.onChange(listener);
}

/** Called with each reading of the balances, so that what they are worth doesn't stay that of the wallet's opening. */
export function renewPrices(held: readonly EthereumToken[]): void {
  void ensureTokenPrices(held);
  ether.keepRecent();
}
