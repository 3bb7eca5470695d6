// Combines the fees that several endpoints suggest, so that a wrong one moves the result as little as
// possible. Too high a priority fee is money wasted; too low a ceiling keeps the payment, and all later ones,
// out of the chain; too high a ceiling costs nothing.
import type { FeeLadder, FeeTier } from "../model.js";
import { highest, lowest, median } from "./figures.js";

export function combineTiers(ladders: readonly FeeLadder[]): FeeLadder {
  const [first, second, ...more] = ladders;
  if (!first) throw new Error("no fee ladder to go on");
  if (!second) return first;
  const baseFees = ladders.flatMap(({ baseFeeWei }) => (baseFeeWei === null ? [] : [baseFeeWei]));
  const isPair = more.length === 0;
  const tier = (name: "slow" | "normal" | "fast") =>
    isPair ? pairTier(first[name], second[name]) : medianTier(ladders.map((each) => each[name]));
  return {
    baseFeeWei: baseFees.length === 0 ? null : isPair ? highest(baseFees) : median(baseFees),
    slow: tier("slow"),
    normal: tier("normal"),
    fast: tier("fast"),
  };
}

/** The lower tip, with the larger of the two margins above it. */
function pairTier(one: FeeTier, other: FeeTier): FeeTier {
  const room = highest([one, other].map((tier) => tier.maxFeePerGas - tier.maxPriorityFeePerGas));
  const maxPriorityFeePerGas = lowest([one.maxPriorityFeePerGas, other.maxPriorityFeePerGas]);
  return { maxPriorityFeePerGas, maxFeePerGas: room + maxPriorityFeePerGas };
}

function medianTier(tiers: readonly FeeTier[]): FeeTier {
  return {
    maxPriorityFeePerGas: median(tiers.map((tier) => tier.maxPriorityFeePerGas)),
    maxFeePerGas: median(tiers.map((tier) => tier.maxFeePerGas)),
  };
}
