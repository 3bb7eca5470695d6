import type { CoinEntry } from "../model.js";

/** 0 if it is in no block, or in one that the wallet doesn't know yet. */
export function confirmationsFor(height: number, tipHeight: number): number {
  const isInChain = Number.isInteger(height) && Number.isInteger(tipHeight) && height > 0;
  return isInChain && tipHeight >= height ? tipHeight - height + 1 : 0;
}

/** Nodes refuse a payment that spends a block reward earlier. */
const REWARD_CONFIRMATIONS = 100;

/** Whether the balance counts the coin as confirmed. */
export function isAvailable({ height, isReward }: CoinEntry, tipHeight: number): boolean {
  return confirmationsFor(height, tipHeight) >= (isReward ? REWARD_CONFIRMATIONS : 1);
}

export function balanceFromUtxos(
  coins: readonly CoinEntry[],
  tipHeight: number,
): { confirmedSat: bigint; totalSat: bigint; pendingSat: bigint } {
  let [confirmedSat, totalSat] = [0n, 0n];
  for (const coin of coins) {
    totalSat += coin.valueSat;
    if (isAvailable(coin, tipHeight)) confirmedSat += coin.valueSat;
  }
  return { confirmedSat, totalSat, pendingSat: totalSat - confirmedSat };
}
