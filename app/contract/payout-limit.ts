import type { SwapRateType } from "./records/swap.js";

const PPM = 1_000_000n;
/** How much less than was shown a swap may pay out: a floating price may move before there is an order. */
const ROOM_PPM: Record<SwapRateType, bigint> = { fixed: 0n, float: 10_000n };

/** Whether a swap pays so much less than was shown that the user has to agree again. Amounts in the same unit. */
export function isBelowShownPayout(
  payout: bigint,
  shown: bigint,
  rateType: SwapRateType = "float",
): boolean {
  return payout * PPM < shown * (PPM - ROOM_PPM[rateType]);
}
