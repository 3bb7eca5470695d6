// The bounds of a coin's swap. For an amount beyond them, the bridge returns a reduced estimate and would keep
// the excess, so only these bounds stop such a swap.
import { optNum } from "../../read-values.js";
import { QUSD_DECIMALS, roundDownTo, roundUpTo } from "../amounts.js";
import { type Coin, coinFieldName, type CoinSide } from "./coins.js";

/** The share of a limit that an amount may use, for limits that move with the price. */
export const LIMIT_HEADROOM = 0.97;

export type EstimatePayload = Record<string, unknown>;

/** As stated by the bridge; null where it states nothing. */
export interface CoinLimits {
  minQusd: number | null;
  maxQusd: number | null;
  maxCoin: number | null;
  /** "CAP" for a fixed maximum, "DISABLED" while payouts are off, otherwise what the operator is short of. */
  limitedBy: string | null;
  /** The qUSD that pay for `maxCoin`, when a shortage limits the payout. */
  maxQusdLive: number | null;
}

/** In units of what the user sends; 0 for no limit. */
export interface Bounds {
  min: number;
  max: number;
}

/** A payout delivers qUSD × `kept` ÷ `ask` − `flat`. */
export interface PayoutPricing {
  /** The price of one coin, in qUSD. */
  ask: number;
  /** The network's fee, in units of the coin. */
  flat: number;
  /** The share that is left after fees. */
  kept: number;
}

/** Null when the estimate states no limits. */
export function coinLimits(
  payload: EstimatePayload | null,
  coin: Coin,
  side: CoinSide,
): CoinLimits | null {
  if (!payload) return null;
  const name = coinFieldName(coin);
  const leg = name + (side === "deposit" ? "Deposit" : "Withdrawal");
  const minQusd = optNum(payload[`min${leg}Qusd`]);
  const maxQusd = optNum(payload[`max${leg}Qusd`]);
  if (minQusd === null && maxQusd === null) return null;
  const maxCoin = optNum(payload[`max${leg}${name}`]);
  const reason = payload[`max${leg}LimitedBy`];
  const limitedBy = typeof reason === "string" && reason ? reason : null;
  const pricing = side === "payout" ? coinPayoutPricing(payload, coin) : null;
  const isShort = limitedBy !== null && limitedBy !== "CAP";
  const maxQusdLive = pricing && isShort && maxCoin ? qusdForPayout(maxCoin, pricing) : null;
  return { minQusd, maxQusd, maxCoin, limitedBy, maxQusdLive };
}

/** Null when the estimate doesn't state the prices. */
export function coinPayoutPricing(
  payload: EstimatePayload | null,
  { symbol }: Coin,
): PayoutPricing | null {
  if (!payload) return null;
  const field = (name: string) => optNum(payload[symbol.toLowerCase() + name]);
  const [ask, flat] = [field("BestAsk"), field("NetworkFee")];
  const fees = ["WithdrawFee", "ExchangeFee", "SwapFee"].map((name) => field(name) ?? 0);
  const kept = fees.reduce((share, fee) => share * (1 - fee), 1);
  return ask && flat !== null && kept > 0 ? { ask, flat, kept } : null;
}

export function qusdForPayout(amount: number, { ask, flat, kept }: PayoutPricing): number {
  return ((amount + flat) * ask) / kept;
}

/** In units of the coin. The minimum is a credit in qUSD, so it moves with `price`, the qUSD for one coin. */
export function coinDepositBounds(coin: Coin, limits: CoinLimits | null, price: number): Bounds {
  const { minQusd, maxCoin } = limits ?? {};
  return {
    min: minQusd && price > 0 ? roundUpTo(minQusd / (price * LIMIT_HEADROOM), coin.decimals) : 0,
    max: maxCoin ? roundDownTo(maxCoin * LIMIT_HEADROOM, coin.decimals) : 0,
  };
}

/** In qUSD. */
export function coinPayoutBounds(limits: CoinLimits | null): Bounds {
  const { minQusd, maxQusd, maxQusdLive } = limits ?? {};
  const maxima = [
    maxQusd ?? 0,
    maxQusdLive ? roundDownTo(maxQusdLive * LIMIT_HEADROOM, QUSD_DECIMALS) : 0,
  ];
  const stated = maxima.filter((max) => max > 0);
  return { min: minQusd ?? 0, max: stated.length > 0 ? Math.min(...stated) : 0 };
}
