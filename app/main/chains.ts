/*
 * Narrows unknown values to the listed chains.
 */
import type { Chain } from "../bridge/records/application.js";

export const CHAINS: readonly Chain[] = ["zano", "monero", "bitcoin", "ethereum"];

export function isChain(value: unknown): value is Chain {
  // Matches exactly, so non-strings give false.
  return CHAINS.includes(value as Chain);
}
