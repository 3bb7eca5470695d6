import type { FeeTier } from "../model.js";
import { lowest } from "./figures.js";

/** What the next block charges per gas. The max fee is higher, in case the base fee rises. */
export function expectedFeePerGas(
  { maxFeePerGas, maxPriorityFeePerGas }: FeeTier,
  baseFeeWei: bigint | null,
): bigint {
  if (baseFeeWei === null) return maxFeePerGas;
  return lowest([baseFeeWei + maxPriorityFeePerGas, maxFeePerGas]);
}
