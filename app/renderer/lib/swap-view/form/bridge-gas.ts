// What a deposit to the stablecoin's bridge usually costs in gas, for quotes that don't state it.
import { isYounger } from "../../amounts/known-price.js";

const MAX_AGE_MS = 60_000;

export function createBridgeGas(onNews: () => void) {
  let costEth = 0;
  let askedAt = 0;

  async function refresh(): Promise<void> {
    if (isYounger(askedAt, MAX_AGE_MS)) return;
    askedAt = Date.now();
    const estimate = await zano.bridgeGasEstimate().catch(() => null);
    costEth = Number(estimate?.costWei ?? 0) / 1e18;
    if (costEth) onNews();
  }

  return { refresh, /** 0 while it isn't known. */ getCostEth: () => costEth };
}
