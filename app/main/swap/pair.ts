/*
 * Requires a coin and a network on both sides and upper-cases all four, so that "zano" and "ZANO"
 * name the same pair.
 */
import type { SwapPair } from "../../contract/records/swap.js";

/** Null when one of its codes is missing. */
export function readPair(given: SwapPair): SwapPair | null {
  const { coinFrom, networkFrom, coinTo, networkTo } = given;
  if (!coinFrom || !networkFrom || !coinTo || !networkTo) return null;
  return {
    coinFrom: coinFrom.toUpperCase(),
    networkFrom: networkFrom.toUpperCase(),
    coinTo: coinTo.toUpperCase(),
    networkTo: networkTo.toUpperCase(),
  };
}
