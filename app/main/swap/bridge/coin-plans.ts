// What a swap between qUSD and a coin takes and brings, for its quote as for its order.
import type { SwapQuote, SwapSide } from "../../../bridge/records/swap.js";
import { ProviderError } from "../provider.js";
import { roundDownTo, roundUpQusd, roundUpTo } from "./amounts.js";
import { coinAmountError, CoinEstimateError, coinRefusal, switchedOff } from "./coin-errors.js";
import {
  type Bounds,
  coinDepositBounds,
  coinLimits,
  type CoinLimits,
  coinPayoutBounds,
  coinPayoutPricing,
  type EstimatePayload,
  LIMIT_HEADROOM,
  qusdForPayout,
} from "./coin-limits.js";
import type { Coin, CoinSide } from "./coins.js";
import type { EstimateOptions, Estimates } from "./estimates.js";
import { normalizedQuote } from "./quote-row.js";
import { asRecord, asText, isRecord, num } from "./read-values.js";
import { RECEIVE_PROBE_QUSD, type SolvedAmount, solveAmount } from "./solve-amount.js";
import { isSuccess } from "./transport.js";

/** An estimate that brings less than this share of what it should has been cut down. */
const WHOLE_SHARE = 0.999;

export interface CoinEstimate {
  /** qUSD for a deposit, coin for a payout. */
  estimatedOutput: number;
  /** qUSD for one coin either way, and whole even where the output has been cut down. */
  rateApplied: number;
  limits: CoinLimits | null;
  payload: EstimatePayload;
}

export interface CoinPlan extends Bounds {
  coin: Coin;
  side: CoinSide;
  /** What the user sends: coin for a deposit, qUSD for a payout. */
  amountIn: number;
  estimate: CoinEstimate;
}

/** The amount is what the user wants to get when `swapSide` is "receive". */
export interface CoinWish extends EstimateOptions {
  amount: number;
  swapSide: SwapSide;
}

export function createCoinPlans(estimates: Estimates) {
  function coinEstimate(
    coin: Coin,
    side: CoinSide,
    amount: number,
    options: EstimateOptions = {},
  ): Promise<CoinEstimate> {
    return estimates.hold(`COIN/${coin.symbol}/${side}/${amount}`, options, async () => {
      const { status, json } = await estimates.request({ amount, ...routeOf(coin, side) });
      const answer = asRecord(json);
      const payload = isRecord(answer.payload) ? answer.payload : null;
      const limits = coinLimits(payload, coin, side);
      if (!isSuccess(status)) {
        const message = asText(answer.message) || `DazodadOrozur HTTP ${status} on fee-estimate`;
        throw new CoinEstimateError(message, status, payload, limits);
      }
      const estimatedOutput = num(payload?.estimatedOutput);
      const rateApplied = num(payload?.rateApplied);
      if (payload && estimatedOutput > 0 && rateApplied > 0) {
        return { estimatedOutput, rateApplied, limits, payload };
      }
      throw new ProviderError(`DazodadOrozur returned no ${coin.symbol} estimate`, 502, json);
    });
  }

  /** The coin to send for wanted qUSD. */
  function solveDeposit(
    coin: Coin,
    { amount, fresh }: CoinWish,
  ): Promise<SolvedAmount<CoinEstimate>> {
    return solveAmount(amount, {
      probe: coin.quoteRef,
      estimate: (amountIn) => coinEstimate(coin, "deposit", amountIn, { fresh }),
      solve: ({ rateApplied }) => roundUpTo(amount / rateApplied, coin.decimals),
    });
  }

  /** The qUSD to send for wanted coin. */
  function solvePayout(
    coin: Coin,
    { amount, fresh }: CoinWish,
  ): Promise<SolvedAmount<CoinEstimate>> {
    return solveAmount(amount, {
      probe: RECEIVE_PROBE_QUSD,
      estimate: (amountIn) => coinEstimate(coin, "payout", amountIn, { fresh }),
      solve: ({ payload, rateApplied }) => {
        const pricing = coinPayoutPricing(payload, coin);
        return roundUpQusd(pricing ? qusdForPayout(amount, pricing) : amount * rateApplied);
      },
    });
  }

  async function settleAmount(
    coin: Coin,
    side: CoinSide,
    wish: CoinWish,
  ): Promise<SolvedAmount<CoinEstimate>> {
    try {
      if (wish.swapSide === "receive") {
        return await (side === "deposit" ? solveDeposit : solvePayout)(coin, wish);
      }
      const { amount, fresh } = wish;
      return { amountIn: amount, estimate: await coinEstimate(coin, side, amount, { fresh }) };
    } catch (error) {
      throw coinRefusal(error, coin, side);
    }
  }

  /** Fails for an amount that the bridge wouldn't swap as a whole. */
  async function planCoin(coin: Coin, side: CoinSide, wish: CoinWish): Promise<CoinPlan> {
    const { amountIn, estimate } = await settleAmount(coin, side, wish);
    const { limits } = estimate;
    if (side === "payout" && limits?.limitedBy === "DISABLED") throw switchedOff(coin, side);
    const bounds =
      side === "deposit"
        ? depositBounds(coin, amountIn, estimate)
        : payoutBounds(amountIn, estimate);
    const error = coinAmountError(coin, side, { amount: amountIn, bounds, limits });
    if (error) throw error;
    return { coin, side, amountIn, estimate, ...bounds };
  }

  return { coinEstimate, planCoin };
}

export function coinQuoteRow(plan: CoinPlan): SwapQuote {
  const { amountIn, estimate, min, max } = plan;
  const feePct = feePctOf(plan);
  return normalizedQuote({
    amountFrom: amountIn,
    amountTo: estimate.estimatedOutput,
    min,
    max,
    ...(feePct !== null && { feePct }),
  });
}

function routeOf({ symbol, network }: Coin, side: CoinSide): Record<string, string> {
  return side === "deposit"
    ? { inputAsset: symbol, inputNetwork: network, outputNetwork: "ZANO" }
    : { inputAsset: "QUSD", inputNetwork: "ZANO", outputNetwork: network, outputAsset: symbol };
}

function depositBounds(coin: Coin, amountIn: number, estimate: CoinEstimate): Bounds {
  const { estimatedOutput, rateApplied, limits } = estimate;
  const bounds = coinDepositBounds(coin, limits, rateApplied);
  const isCut = estimatedOutput < amountIn * rateApplied * WHOLE_SHARE;
  if (bounds.max > 0 || !isCut) return bounds;
  // The cut gives away the maximum that isn't stated.
  const taken = estimatedOutput / rateApplied;
  return { ...bounds, max: roundDownTo(taken * LIMIT_HEADROOM, coin.decimals) };
}

function payoutBounds(amountIn: number, { limits, payload }: CoinEstimate): Bounds {
  const bounds = coinPayoutBounds(limits);
  const credit = num(payload.qusdCredit);
  const isCut = credit > 0 && credit < amountIn * WHOLE_SHARE;
  return bounds.max > 0 || !isCut ? bounds : { ...bounds, max: credit };
}

/** Null when it can't be told. */
function feePctOf({ coin, side, amountIn, estimate }: CoinPlan): number | null {
  const field = (name: string) => num(estimate.payload[coin.symbol.toLowerCase() + name]);
  if (side === "deposit") return (1 - (1 - field("ExchangeFee")) * (1 - field("SwapFee"))) * 100;
  const ask = field("BestAsk");
  // All that lies between the qUSD sent and the coin that lands, the network's fee included.
  return ask > 0 ? Math.max(0, 1 - (estimate.estimatedOutput * ask) / amountIn) * 100 : null;
}
