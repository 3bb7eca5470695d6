// Payouts as tokens on Ethereum. The bridge's estimate simulates the whole settlement, so nothing is priced
// here.
import type { SwapQuote, SwapSide } from "../../../../contract/records/swap.js";
import { ProviderError } from "../../provider.js";
import { asRecord, num } from "../../read-values.js";
import { roundUpQusd } from "../amounts.js";
import {
  type EstimateOptions,
  type Estimates,
  RECEIVE_PROBE_QUSD,
  solveAmount,
  type SolvedAmount,
} from "../estimates.js";
import { notSupported } from "../pairs.js";
import { normalizedQuote } from "../replies.js";
import { envelopePayload, wordsOf } from "../transport.js";
import type { PayoutTarget } from "./registry.js";

/**
 * Asks the bridge what an amount of qUSD yields as a token on Ethereum, and builds on that answer.
 * To find the deposit for a wanted payout, the same estimate is made for a probe amount and then
 * handed to a solver. The quote takes either result and derives a fee percentage from it.
 * Estimates are held under a key of token and amount, and a refusal because of an unsupported
 * token is reported through the callback.
 */
export interface EthereumEstimate {
  /** In units of the token. */
  estimatedOutput: number;
  /** The price of one qUSD, in DAI. */
  rateApplied: number;
}

/** `onDelisted` is called when the bridge no longer pays out a token that it used to. */
export function createEthereumPayouts(estimates: Estimates, onDelisted: () => void) {
  async function request(symbol: string, amount: number): Promise<Record<string, unknown>> {
    const route = { inputAsset: "QUSD", inputNetwork: "ZANO", outputNetwork: "ETHEREUM" };
    const answer = await estimates.request({ amount, ...route, outputAsset: symbol });
    try {
      return envelopePayload(answer, "fee-estimate");
    } catch (error) {
      // A 400 alone doesn't prove that the token is gone, so the wording must match too. Other
      // failures are passed on unchanged.
      const isDelisted = /unsupported payout asset/i.test(wordsOf(answer.json));
      if (answer.status !== 400 || !isDelisted) throw error;
      onDelisted();
      throw notSupported(`paying out ${symbol}`);
    }
  }

  function ethPayoutEstimate(
    { symbol }: PayoutTarget,
    amount: number,
    options: EstimateOptions = {},
  ): Promise<EthereumEstimate> {
    return estimates.hold(`QUSD/ZANO->ETHEREUM/${symbol}/${amount}`, options, async () => {
      const answer = await request(symbol, amount);
      const payload = asRecord(answer.payload);
      const estimatedOutput = num(payload.estimatedOutput);
      const rateApplied = num(payload.rateApplied);
      // Both are divided by later: a zero output would make the deposit infinite, and a zero rate
      // would spoil the spread of the quote.
      if (estimatedOutput > 0 && rateApplied > 0) return { estimatedOutput, rateApplied };
      throw new ProviderError(`DazodadOrozur returned no ${symbol} estimate`, 502, answer);
    });
  }

  /** Finds the qUSD to send for a wanted payout. */
  async function ethDepositForPayout(
    target: PayoutTarget,
    payout: number,
    options: EstimateOptions = {},
  ): Promise<SolvedAmount<EthereumEstimate>> {
    const estimate = (amountIn: number) => ethPayoutEstimate(target, amountIn, options);
    // If 100 qUSD yield 99 tokens, a payout of 495 needs 495 / 0.99 = 500 qUSD. Rounding up keeps
    // the deposit from falling short.
    const solve = ({ estimatedOutput }: EthereumEstimate, amountIn: number) =>
      roundUpQusd(payout / (estimatedOutput / amountIn));
    // The probe's rate is only a start, since the rate can differ at the amount that is really
    // sent.
    const firstGuess = solve(await estimate(RECEIVE_PROBE_QUSD), RECEIVE_PROBE_QUSD);
    return solveAmount(payout, { firstGuess, estimate, solve });
  }

  async function ethPayoutQuote(
    target: PayoutTarget,
    amount: number,
    side: SwapSide,
  ): Promise<SwapQuote> {
    const { amountIn, estimate } =
      side === "send"
        ? { amountIn: amount, estimate: await ethPayoutEstimate(target, amount) }
        : await ethDepositForPayout(target, amount);
    // A rate of 1.25 gives 1 - 0.8 = 0.2. Rates below 1 would give a negative spread and count as
    // 0.
    const spread = Math.max(0, 1 - 1 / estimate.rateApplied);
    // Pool fees are in millionths: 500 becomes 0.0005, which adds 0.05 to feePct.
    const poolFees = (target.poolFee + target.viaPoolFee) / 1_000_000;
    return normalizedQuote({
      amountFrom: amountIn,
      amountTo: estimate.estimatedOutput,
      feePct: (spread + poolFees) * 100,
    });
  }

  return { ethPayoutEstimate, ethDepositForPayout, ethPayoutQuote };
}
