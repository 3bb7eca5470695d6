// The last check of a payout before its deposit is sent, while the money is still the user's: prices, fees, limits
// and switches may have changed since the user was shown the payout.
import { isBelowShownPayout } from "../../../contract/payout-limit.js";
import type { PayVerdict } from "../../../contract/records/swap.js";
import { toUnits } from "../deposits/amounts.js";
import { ProviderError, type ShownSwap } from "../provider.js";
import { asRecord } from "../read-values.js";
import { fmtAmount, STABLECOIN_DECIMALS } from "./amounts.js";
import type { Coin } from "./coins/coins.js";
import { assetKeys, findCoinLeg, isSignedDeposit, QUSD_KEY, ZANO_PAYOUT_KEY } from "./pairs.js";
import type { BridgeParts } from "./parts.js";
import { zanoMaxInput } from "./stablecoins/quotes.js";

interface Payout {
  ticker: string;
  /** For sentences; by default the ticker. */
  name?: string;
  /** Resolves to null if the bridge is sure to pay, but doesn't say how much. Rejects if it might not pay. */
  price: () => Promise<number | null>;
}

const fresh = true;
/** The most decimals that a page shows. */
const MAX_DECIMALS = 8;
/** Enough for an amount of 1 or more. */
const LARGE_DECIMALS = 4;

/** Never rejects. */
export async function payPreflight(parts: BridgeParts, swap: ShownSwap): Promise<PayVerdict> {
  const payout = await findPayout(parts, swap);
  if (!payout) return { ok: true };
  const { ticker, name = ticker, price } = payout;
  try {
    const estimatedOutput = await price();
    if (estimatedOutput === null) return { ok: true };
    const shown = swap.payoutAmount;
    const pays = fmtAmount(estimatedOutput, estimatedOutput < 1 ? MAX_DECIMALS : LARGE_DECIMALS);
    if (!isBelowShownPayout(toUnits(pays, MAX_DECIMALS), toUnits(shown, MAX_DECIMALS))) {
      return { ok: true, estimatedOutput };
    }
    return askLater(
      `The price has changed: the bridge now pays out ${pays} ${ticker}, not ${shown} ${ticker}. Start the swap again if you agree to the new price.`,
    );
  } catch (error) {
    return explain(error, name);
  }
}

/** Null for a pair that isn't checked. */
async function findPayout(parts: BridgeParts, swap: ShownSwap): Promise<Payout | null> {
  const { registry, ethereum, stablecoins } = parts;
  const { amount, coinTo } = swap;
  const { from, to } = assetKeys(swap);
  if (isSignedDeposit(swap)) {
    return to === ZANO_PAYOUT_KEY
      ? { ticker: "ZANO", price: () => priceZano(parts, swap) }
      : { ticker: "qUSD", price: () => stablecoins.qusdPayout(amount, { fresh }) };
  }
  if (from !== QUSD_KEY) return null;
  const coin = findCoinLeg(swap)?.coin;
  if (coin) {
    return { ticker: coin.symbol, name: coin.name, price: () => priceCoin(parts, coin, amount) };
  }
  const target = (await registry.payoutTargets()).get(to);
  if (target?.chain === "TRON") {
    return { ticker: target.symbol, price: () => priceOnTron(parts, amount) };
  }
  return {
    ticker: target?.symbol ?? coinTo,
    async price() {
      if (!target) throw new Error("The bridge doesn't list this token.");
      return (await ethereum.ethPayoutEstimate(target, amount, { fresh })).estimatedOutput;
    },
  };
}

async function priceCoin(
  { switches, coins }: BridgeParts,
  coin: Coin,
  amount: number,
): Promise<number> {
  await switches.requireCoinOpen(coin, "payout");
  const plan = await coins.planCoin(coin, "payout", { amount, swapSide: "send", fresh });
  return plan.estimate.estimatedOutput;
}

/** A short outage mustn't make a good order look too small, so a failed estimate is retried once. */
async function priceOnTron(
  parts: BridgeParts,
  amount: number,
  isLastTry = false,
): Promise<number | null> {
  try {
    return (await parts.tron.guardTronPayout(amount, { fresh })).estimatedOutput;
  } catch (error) {
    const { code, unpriced } = payloadOf(error);
    if (unpriced && !isLastTry) return priceOnTron(parts, amount, true);
    if (code === "TRON_UNPRICED") return null;
    throw error;
  }
}

/** A deposit above the maximum is neither paid out nor returned, so an unknown maximum means no. */
async function priceZano({ stablecoins }: BridgeParts, swap: ShownSwap): Promise<number> {
  const { amount } = swap;
  const symbol = swap.coinFrom.toUpperCase();
  const estimate = await stablecoins.zanoPayoutEstimate(symbol, amount, { fresh });
  const max = zanoMaxInput(estimate);
  if (max === 0 || amount <= max) return estimate.estimatedOutput;
  const most = `${fmtAmount(max, STABLECOIN_DECIMALS)} ${symbol}`;
  throw new ProviderError(`ZANO payouts take at most ${most} right now.`, 400);
}

function explain(error: unknown, name: string): PayVerdict {
  const { message, status } = error as Partial<ProviderError> & Error;
  if (payloadOf(error).retryable) return askLater(message);
  if (status !== 400) {
    return askLater(`Couldn't price the ${name} payout right now. Try again in a moment.`);
  }
  return message.includes("not supported")
    ? askLater(`DazodadOrozur has paused ${name} payouts. Try again later.`)
    : { ok: false, message };
}

function askLater(message: string): PayVerdict {
  return { ok: false, retryable: true, message };
}

function payloadOf(error: unknown): Record<string, unknown> {
  return asRecord(error instanceof ProviderError ? error.payload : null);
}
