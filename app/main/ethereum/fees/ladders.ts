// Turns one endpoint's answers about the network's fees into three tiers.
import { hexToBigInt } from "../../ethereum-rpc/quantities.js";
import type { FeeLadder, FeeTier } from "../model.js";
import { MAX_FEE_PER_GAS_CAP_WEI } from "../plan/checks.js";
import { TxPlanError } from "../plan/error.js";
import { highest, lowest, median } from "./figures.js";

export const FEE_HISTORY_BLOCKS = 10;
/** The percentiles of the priority fees in each block, for the slow, normal and fast tier. */
export const FEE_HISTORY_PERCENTILES = [10, 50, 90] as const;

const MIN_PRIORITY_FEE_WEI = 10_000_000n;

type Tiers = Pick<FeeLadder, "slow" | "normal" | "fast">;
type Tips = Record<keyof Tiers, bigint>;

/** Parses the answer to "eth_feeHistory". Null if it's unusable. */
export function tiersFromFeeHistory(history: unknown): FeeLadder | null {
  const figures = readFeeHistory(history);
  return figures && buildTiers(figures.baseFeeWei, figures.tips);
}

export function tiersFromPriorityFee(fees: {
  maxPriorityFeePerGasWei: bigint;
  baseFeeWei: bigint;
}): FeeLadder {
  const normal = atLeastMinimum(fees.maxPriorityFeePerGasWei);
  return buildTiers(fees.baseFeeWei, { slow: normal / 2n, normal, fast: normal * 2n });
}

/** The gas price already includes the base fee. */
export function tiersFromGasPrice(gasPriceWei: bigint): FeeLadder {
  if (gasPriceWei <= 0n) throw new TxPlanError("bad-fee", "Invalid gas price");
  assertPlausible(gasPriceWei);
  const tip = atLeastMinimum(gasPriceWei / 10n);
  const tier = (percent: bigint): FeeTier => {
    const maxFeePerGas = lowest([(gasPriceWei * percent) / 100n, MAX_FEE_PER_GAS_CAP_WEI]);
    return { maxPriorityFeePerGas: lowest([tip, maxFeePerGas]), maxFeePerGas };
  };
  return { baseFeeWei: null, slow: tier(100n), normal: tier(125n), fast: tier(150n) };
}

function readFeeHistory(history: unknown): { baseFeeWei: bigint; tips: Tips } | null {
  const { baseFeePerGas, reward } = Object(history) as Record<string, unknown>;
  if (!Array.isArray(baseFeePerGas) || !Array.isArray(reward)) return null;
  const rows = (reward as unknown[]).filter(
    (row): row is unknown[] => Array.isArray(row) && row.length >= FEE_HISTORY_PERCENTILES.length,
  );
  if (rows.length === 0) return null;
  // With the median, one block of extreme tips doesn't change the result.
  const tipAt = (column: number) => median(rows.map((row) => hexToBigInt(row[column])));
  try {
    // The last entry is the base fee of the next block.
    const baseFeeWei = hexToBigInt(baseFeePerGas.at(-1));
    return { baseFeeWei, tips: { slow: tipAt(0), normal: tipAt(1), fast: tipAt(2) } };
  } catch {
    return null;
  }
}

function buildTiers(baseFeeWei: bigint, tips: Tips): FeeLadder {
  const tier = (tip: bigint): FeeTier => {
    const maxPriorityFeePerGas = atLeastMinimum(tip);
    // Twice the base fee lasts for six full blocks, each of which raises it by an eighth.
    const maxFeePerGas = 2n * baseFeeWei + maxPriorityFeePerGas;
    assertPlausible(maxFeePerGas);
    return { maxPriorityFeePerGas, maxFeePerGas };
  };
  // A faster tier never offers less than a slower one.
  const normal = highest([tips.slow, tips.normal]);
  const fast = highest([normal, tips.fast]);
  return { baseFeeWei, slow: tier(tips.slow), normal: tier(normal), fast: tier(fast) };
}

function assertPlausible(maxFeePerGas: bigint): void {
  if (maxFeePerGas <= MAX_FEE_PER_GAS_CAP_WEI) return;
  throw new TxPlanError(
    "bad-fee",
    "Network fee data is implausibly high — refusing to build a fee ladder",
  );
}

function atLeastMinimum(tip: bigint): bigint {
  return highest([tip, MIN_PRIORITY_FEE_WEI]);
}
