import type { CoinEntry } from "../model.js";

/** 0 for what no block holds, or one that the wallet has not heard of. */
export function confirmationsFor(height: number, tipHeight: number): number {
  const isInChain = Number.isInteger(height) && Number.isInteger(tipHeight) && height > 0;
  return isInChain && tipHeight >= height ? tipHeight - height + 1 : 0;
}

export function balanceFromUtxos(
  coins: readonly CoinEntry[],
  tipHeight: number,
): { confirmedSat: bigint; totalSat: bigint; pendingSat: bigint } {
  let [confirmedSat, totalSat] = [0n, 0n];
  for (const { valueSat, height } of coins) {
    totalSat += valueSat;
    if (confirmationsFor(height, tipHeight) > 0) confirmedSat += valueSat;
  }
  return { confirmedSat, totalSat, pendingSat: totalSat - confirmedSat };
}
