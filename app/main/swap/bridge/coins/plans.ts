// Works out what a swap between qUSD and a coin takes and brings. Quotes and orders share these plans.
import type { SwapQuote, SwapSide } from "../../../../contract/records/swap.js";
import { ProviderError } from "../../provider.js";
import { asRecord, isRecord, num } from "../../read-values.js";
import { roundDownTo, roundUpQusd, roundUpTo } from "../amounts.js";
import {
  type EstimateOptions,
  type Estimates,
  RECEIVE_PROBE_QUSD,
  solveAmount,
  type SolvedAmount,
} from "../estimates.js";
import { normalizedQuote } from "../replies.js";
import { isSuccess, refusalMessage } from "../transport.js";
import { coinAmountError, CoinEstimateError, coinRefusal, switchedOff } from "./amount-errors.js";
import type { Coin, CoinSide } from "./coins.js";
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
} from "./limits.js";

/** The bridge has reduced an estimate that brings less than this share of the expected amount. */
const WHOLE_SHARE = 0.999;

export interface CoinEstimate {
  /** qUSD for a deposit, coin for a payout. */
  estimatedOutput: number;
  /** qUSD for one coin on either side, and correct even where the output was reduced. */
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

/** With `swapSide` "receive", the amount is what the user wants to get. */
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
      const answer = await estimates.request({ amount, ...routeOf(coin, side) });
      const { status, json } = answer;
      const told = asRecord(json).payload;
      const payload = isRecord(told) ? told : null;
      const limits = coinLimits(payload, coin, side);
      if (!isSuccess(status)) {
        const message = refusalMessage(answer, "fee-estimate");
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

  /** Requests an estimate for its price. The usual amount may be below today's minimum. */
  async function probe(
    coin: Coin,
    side: CoinSide,
    options: EstimateOptions,
  ): Promise<CoinEstimate> {
    const usual = side === "deposit" ? coin.quoteRef : RECEIVE_PROBE_QUSD;
    try {
      return await coinEstimate(coin, side, usual, options);
    } catch (error) {
      const min = minOf(coinRefusal(error, coin, side));
      if (min <= usual) throw error;
      return coinEstimate(coin, side, min, options);
    }
  }

  async function solveWanted(
    coin: Coin,
    side: CoinSide,
    { amount, fresh }: CoinWish,
  ): Promise<SolvedAmount<CoinEstimate>> {
    const solve = (estimate: CoinEstimate) =>
      side === "deposit"
        ? roundUpTo(amount / estimate.rateApplied, coin.decimals)
        : qusdForWanted(coin, amount, estimate);
    return solveAmount(amount, {
      firstGuess: solve(await probe(coin, side, { fresh })),
      estimate: (amountIn) => coinEstimate(coin, side, amountIn, { fresh }),
      solve,
    });
  }

  async function settleAmount(
    coin: Coin,
    side: CoinSide,
    wish: CoinWish,
  ): Promise<SolvedAmount<CoinEstimate>> {
    try {
      if (wish.swapSide === "receive") return await solveWanted(coin, side, wish);
      const { amount, fresh } = wish;
      return { amountIn: amount, estimate: await coinEstimate(coin, side, amount, { fresh }) };
    } catch (error) {
      throw coinRefusal(error, coin, side);
    }
  }

  /** Throws for an amount that the bridge wouldn't swap in full. */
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

function qusdForWanted(coin: Coin, amount: number, { payload, rateApplied }: CoinEstimate): number {
  const pricing = coinPayoutPricing(payload, coin);
  return roundUpQusd(pricing ? qusdForPayout(amount, pricing) : amount * rateApplied);
}

/** 0 if the error states no minimum. */
function minOf(error: unknown): number {
  return error instanceof ProviderError ? num(asRecord(error.payload).min) : 0;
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
  // The bridge states no maximum, but the reduced output reveals it.
  const taken = estimatedOutput / rateApplied;
  return { ...bounds, max: roundDownTo(taken * LIMIT_HEADROOM, coin.decimals) };
}

function payoutBounds(amountIn: number, { limits, payload }: CoinEstimate): Bounds {
  const bounds = coinPayoutBounds(limits);
  const credit = num(payload.qusdCredit);
  const isCut = credit > 0 && credit < amountIn * WHOLE_SHARE;
  return bounds.max > 0 || !isCut ? bounds : { ...bounds, max: credit };
}

/** Null when the fee is unknown. */
function feePctOf({ coin, side, amountIn, estimate }: CoinPlan): number | null {
  const field = (name: string) => num(estimate.payload[coin.symbol.toLowerCase() + name]);
  if (side === "deposit") return (1 - (1 - field("ExchangeFee")) * (1 - field("SwapFee"))) * 100;
  const ask = field("BestAsk");
  // Everything between the qUSD sent and the coin received, including the network's fee.
  return ask > 0 ? Math.max(0, 1 - (estimate.estimatedOutput * ask) / amountIn) * 100 : null;
}
