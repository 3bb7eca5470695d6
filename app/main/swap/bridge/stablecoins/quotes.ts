// Swaps USDT or USDC on Ethereum for qUSD or ZANO. The user signs the deposit themselves, so there is no order.
import type { SwapPair, SwapQuote, SwapSide } from "../../../../contract/records/swap.js";
import { ProviderError } from "../../provider.js";
import { asRecord, num } from "../../read-values.js";
import { roundDownTo, roundUpTo, STABLECOIN_DECIMALS } from "../amounts.js";
import type { EstimateOptions, Estimates } from "../estimates.js";
import { notSupported } from "../pairs.js";
import { normalizedQuote } from "../replies.js";
import { envelopePayload } from "../transport.js";
import type { BridgeRates } from "./rates.js";

/** Leaves room for the rate to move before the deposit arrives. */
const ZANO_CAP_HEADROOM = 0.97;

export interface ZanoEstimate {
  /** In ZANO, capped at the operator's ceiling. */
  estimatedOutput: number;
  /** The qUSD credited for one unit of the deposit. */
  rateApplied: number;
  /** As a fraction. */
  zanoSwapFee: number;
  /** The operator's ceiling, as qUSD credited; 0 for none. */
  maxPayoutQusd: number;
}

interface QuoteSources {
  estimates: Estimates;
  getRates: (options?: EstimateOptions) => Promise<BridgeRates>;
  /** The cost of making the deposit, in ETH; 0 when unknown. */
  depositGasEstimateEth: () => Promise<number>;
}

export function createStablecoinQuotes({
  estimates,
  getRates,
  depositGasEstimateEth,
}: QuoteSources) {
  async function qusdQuote(amount: number, side: SwapSide): Promise<SwapQuote> {
    const [{ sell, swapFee }, gasEstimateEth] = await Promise.all([
      getRates(),
      depositGasEstimateEth(),
    ]);
    const deposit = side === "send" ? amount : roundUpTo(amount / sell, STABLECOIN_DECIMALS);
    return normalizedQuote({
      amountFrom: deposit,
      amountTo: side === "send" ? amount * sell : amount,
      feePct: (Math.max(0, 1 - sell) + swapFee) * 100,
      requiresExternalWallet: "ethereum",
      gasEstimateEth,
    });
  }

  /** The qUSD credited for a deposit. */
  async function qusdPayout(amount: number, options: EstimateOptions): Promise<number> {
    return amount * (await getRates(options)).sell;
  }

  /** Reverses the estimate, using rates that the bridge has rounded. */
  async function depositForZano(payout: number): Promise<number> {
    const { sell, zanoPrice, zanoSwapFee } = await getRates();
    const credit = (payout * zanoPrice) / (1 - zanoSwapFee);
    if (credit > 0 && credit < Infinity) return roundUpTo(credit / sell, STABLECOIN_DECIMALS);
    throw notSupported("receive-amount quoting while the ZANO price is unavailable");
  }

  function zanoPayoutEstimate(
    inputAsset: string,
    amount: number,
    options: EstimateOptions = {},
  ): Promise<ZanoEstimate> {
    const inputNetwork = "ETHEREUM";
    return estimates.hold(`${inputAsset}/${inputNetwork}/${amount}`, options, async () => {
      const route = { inputAsset, inputNetwork, outputNetwork: "ZANO", outputAsset: "ZANO" };
      const reply = await estimates.request({ amount, ...route }, { timeoutMs: 20_000 });
      const answer = envelopePayload(reply, "fee-estimate");
      const payload = asRecord(answer.payload);
      const estimate = {
        estimatedOutput: num(payload.estimatedOutput),
        rateApplied: num(payload.rateApplied),
        zanoSwapFee: num(payload.zanoSwapFee),
        maxPayoutQusd: num(payload.maxZanoPayoutQusd),
      };
      // Without the rate, the ceiling couldn't be applied.
      if (estimate.estimatedOutput > 0 && estimate.rateApplied > 0) return estimate;
      throw new ProviderError("DazodadOrozur returned no ZANO estimate", 502, answer);
    });
  }

  async function zanoQuote(pair: SwapPair, amount: number, side: SwapSide): Promise<SwapQuote> {
    const deposit = side === "send" ? amount : await depositForZano(amount);
    const [estimate, gasEstimateEth] = await Promise.all([
      zanoPayoutEstimate(pair.coinFrom.toUpperCase(), deposit),
      depositGasEstimateEth(),
    ]);
    const { estimatedOutput, rateApplied, zanoSwapFee } = estimate;
    return normalizedQuote({
      amountFrom: deposit,
      amountTo: estimatedOutput,
      max: zanoMaxInput(estimate),
      feePct: (Math.max(0, 1 - rateApplied) + zanoSwapFee) * 100,
      requiresExternalWallet: "ethereum",
      gasEstimateEth,
      payoutAsset: "ZANO",
    });
  }

  return { qusdQuote, qusdPayout, zanoQuote, zanoPayoutEstimate };
}

/**
 * The largest deposit; 0 for no limit. A credit above the operator's ceiling is neither paid out nor returned,
 * and the bridge doesn't warn about it.
 */
export function zanoMaxInput({
  maxPayoutQusd,
  rateApplied,
}: Pick<ZanoEstimate, "maxPayoutQusd" | "rateApplied">): number {
  if (maxPayoutQusd <= 0) return 0;
  return roundDownTo((maxPayoutQusd / rateApplied) * ZANO_CAP_HEADROOM, STABLECOIN_DECIMALS);
}
