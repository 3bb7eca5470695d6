// Explains to the user why an amount of a coin can't be swapped.
import { ProviderError } from "../../provider.js";
import { num } from "../../read-values.js";
import { fmtAmount, QUSD_DECIMALS, roundUpTo } from "../amounts.js";
import { notSupported } from "../pairs.js";
import type { Coin, CoinSide } from "./coins.js";
import {
  type Bounds,
  coinDepositBounds,
  type CoinLimits,
  coinPayoutBounds,
  coinPayoutPricing,
  type EstimatePayload,
} from "./limits.js";

/** The bridge refused to estimate. */
export class CoinEstimateError extends ProviderError {
  /**
   * Keeps the answer's payload and limits with the error, so that coinRefusal can still work out
   * bounds. Either is null if the answer gave none.
   */
  constructor(
    message: string,
    status: number,
    readonly estimate: EstimatePayload | null,
    readonly limits: CoinLimits | null,
  ) {
    super(message, status);
  }
}

/** Null if the amount is within the bounds. */
export function coinAmountError(
  coin: Coin,
  side: CoinSide,
  { amount, bounds, limits }: { amount: number; bounds: Bounds; limits: CoinLimits | null },
): ProviderError | null {
  const { name, symbol, decimals } = coin;
  const { min, max } = bounds;
  const isDeposit = side === "deposit";
  // A maximum of 0 means that none is known, so it is skipped rather than refusing every amount.
  // Deposit bounds are in the coin and payout bounds in qUSD, which is why the texts differ in
  // their units.
  if (max > 0 && amount > max) {
    const most = isDeposit ? `${fmtAmount(max, decimals)} ${symbol} per payment` : qusd(max);
    return amountError(`${name} ${side}s take at most ${most} right now.`, bounds);
  }
  // An amount equal to the minimum passes, as does one equal to the maximum.
  if (amount >= min) return null;
  if (!isDeposit) return amountError(`The minimum for a ${name} payout is ${qusd(min)}.`, bounds);
  const worth = `A ${name} payment worth less than ${qusd(limits?.minQusd ?? 0)} isn't converted.`;
  return explainedError(`${worth} Send at least ${fmtAmount(min, decimals)} ${symbol}.`, bounds);
}

/** Turns a failed estimate into an error that says what is wrong with the amount. Returns any other error unchanged. */
export function coinRefusal(error: unknown, coin: Coin, side: CoinSide): unknown {
  // An error of another kind or status, such as the 502 for an answer without an estimate, isn't
  // about the amount and passes through.
  if (!(error instanceof CoinEstimateError) || ![400, 503].includes(error.status)) return error;
  const { estimate, limits } = error;
  // A 503 that does state limits goes on, since the amount may be what is wrong.
  if (error.status === 503 && !limits) return switchedOff(coin, side);
  // Read from the bridge's answer, because in a "receive" swap the estimate was for an amount of
  // coin or qUSD that the user never entered.
  const amount = num(estimate?.inputAmount);
  const bounds =
    side === "deposit"
      ? coinDepositBounds(coin, limits, statedPrice(estimate, coin))
      : coinPayoutBounds(limits);
  // The most specific reason wins: first the bounds, then the network fee for a payout, and last
  // the bridge's own message.
  return (
    (amount > 0 && coinAmountError(coin, side, { amount, bounds, limits })) ||
    (side === "payout" && feeError(coin, estimate, { amount, bounds })) ||
    amountError(error.message, bounds)
  );
}

export function switchedOff({ symbol }: Coin, side: CoinSide): ProviderError {
  return notSupported(`${side === "deposit" ? "depositing" : "paying out"} ${symbol} right now`);
}

function statedPrice(estimate: EstimatePayload | null, { symbol }: Coin): number {
  // The fallback field for XMR is "xmrPrice".
  return num(estimate?.rateApplied) || num(estimate?.[`${symbol.toLowerCase()}Price`]);
}

/** Null unless the network fee would take more than half of the payout. */
function feeError(
  coin: Coin,
  estimate: EstimatePayload | null,
  { amount, bounds }: { amount: number; bounds: Bounds },
): ProviderError | null {
  const pricing = coinPayoutPricing(estimate, coin);
  if (!pricing) return null;
  // The smallest amount of qUSD of which the flat fee takes no more than half. With flat 0.001,
  // ask 150 and kept 0.99 it is 0.30303…, rounded up to 0.31, so 0.30 is refused and 0.31 passes.
  const floor = roundUpTo((2 * pricing.flat * pricing.ask) / pricing.kept, 2);
  if (amount <= 0 || amount >= floor) return null;
  const message = `The ${coin.name} network fee would eat a payout this small. Send at least ${fmtAmount(floor, 2)} qUSD.`;
  // The minimum is raised to the floor, so that the bounds sent along agree with the message.
  return explainedError(message, { min: Math.max(bounds.min, floor), max: bounds.max });
}

function qusd(amount: number): string {
  return `${fmtAmount(amount, QUSD_DECIMALS)} qUSD`;
}

function amountError(message: string, { min, max }: Bounds): ProviderError {
  return new ProviderError(message, 400, { min, max });
}

/** The message explains the minimum, so it is also the `minReason`. */
function explainedError(message: string, { min, max }: Bounds): ProviderError {
  return new ProviderError(message, 400, { min, max, minReason: message });
}
