import type { SwapQuote } from "../../../bridge/records/swap.js";
import { BRIDGE_ID } from "./identity.js";

type OwnMembers = "provider" | "rate" | "rateType" | "etaMinutes";

/** A row of the bridge. What it pays is settled when the deposit lands, so every rate floats. */
export function normalizedQuote(
  given: Omit<SwapQuote, OwnMembers | "min" | "max"> & { min?: number; max?: number },
): SwapQuote {
  const { amountFrom, amountTo, min = 0, max = 0, gasEstimateEth, ...rest } = given;
  return {
    provider: BRIDGE_ID,
    amountFrom,
    amountTo,
    rate: amountTo / amountFrom,
    rateType: "float",
    min,
    max,
    etaMinutes: null,
    ...(gasEstimateEth && { gasEstimateEth }),
    ...rest,
  };
}
