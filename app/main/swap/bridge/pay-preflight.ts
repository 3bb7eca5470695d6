// The last check of a payout before its deposit is sent, while the money is still the user's: fees, limits and
// switches may have changed since the order was made.
import type { PayVerdict, SwapPair } from "../../../contract/records/swap.js";
import { ProviderError } from "../provider.js";
import { asRecord, num } from "../read-values.js";
import { fmtAmount, STABLECOIN_DECIMALS } from "./amounts.js";
import type { Coin } from "./coins/coins.js";
import { assetKeys, findCoinLeg, isSignedDeposit, QUSD_KEY, ZANO_PAYOUT_KEY } from "./pairs.js";
import type { BridgeParts } from "./parts.js";
import { TRON_FALLBACK_MIN_QUSD } from "./payouts/tron.js";
import { zanoMaxInput } from "./stablecoins/quotes.js";

const fresh = true;

/** Never rejects. */
export async function payPreflight(
  parts: BridgeParts,
  request: SwapPair & { amount: number },
): Promise<PayVerdict> {
  const { amount } = request;
  const { from, to } = assetKeys(request);
  if (!(amount > 0)) return { ok: true };
  const leg = findCoinLeg(request);
  if (leg?.side === "payout") return checkCoinPayout(parts, leg.coin, amount);
  if (from === QUSD_KEY && to === "USDT/TRX") return checkTronPayout(parts, amount);
  if (isSignedDeposit(request)) {
    return to === ZANO_PAYOUT_KEY ? checkZanoPayout(parts, request) : priceQusd(parts, amount);
  }
  return { ok: true };
}

async function checkCoinPayout(
  { switches, coins }: BridgeParts,
  coin: Coin,
  amount: number,
): Promise<PayVerdict> {
  try {
    await switches.requireCoinOpen(coin, "payout");
  } catch (error) {
    return askLater((error as Error).message);
  }
  try {
    const wish = { amount, swapSide: "send", fresh } as const;
    const { min, max, estimate } = await coins.planCoin(coin, "payout", wish);
    return { ok: true, min, max, estimatedOutput: estimate.estimatedOutput };
  } catch (error) {
    const { message } = error as Error;
    const { min, max } = boundsOf(error);
    if (min > 0 || max > 0) return { ok: false, min, max, message };
    return askLater(
      message.includes("not supported")
        ? `DazodadOrozur has paused ${coin.name} payouts. Try again later.`
        : `Couldn't price the ${coin.name} payout right now. Try again in a moment.`,
    );
  }
}

/** A short outage mustn't make a good order look too small, so a failed estimate is retried once. */
async function checkTronPayout(
  parts: BridgeParts,
  amount: number,
  isLastTry = false,
): Promise<PayVerdict> {
  try {
    const estimate = await parts.tron.guardTronPayout(amount, { fresh });
    const { minQusd: min, bridgeFee, estimatedOutput } = estimate;
    return { ok: true, min, bridgeFee, estimatedOutput };
  } catch (error) {
    const { code, unpriced } = payloadOf(error);
    if (unpriced && !isLastTry) return checkTronPayout(parts, amount, true);
    const min = boundsOf(error).min || TRON_FALLBACK_MIN_QUSD;
    if (code === "TRON_UNPRICED") return { ok: true, min, unpriced: true };
    return { ok: false, min, message: (error as Error).message };
  }
}

/** A deposit above the maximum is neither paid out nor returned, so an unknown maximum means no. */
async function checkZanoPayout(
  { stablecoins }: BridgeParts,
  { coinFrom, amount }: SwapPair & { amount: number },
): Promise<PayVerdict> {
  const symbol = coinFrom.toUpperCase();
  try {
    const estimate = await stablecoins.zanoPayoutEstimate(symbol, amount, { fresh });
    const max = zanoMaxInput(estimate);
    if (max === 0 || amount <= max) {
      return { ok: true, max, estimatedOutput: estimate.estimatedOutput };
    }
    const most = `${fmtAmount(max, STABLECOIN_DECIMALS)} ${symbol}`;
    return { ok: false, max, message: `ZANO payouts take at most ${most} right now.` };
  } catch {
    return askLater("Couldn't price the ZANO payout right now. Try again in a moment.");
  }
}

async function priceQusd({ stablecoins }: BridgeParts, amount: number): Promise<PayVerdict> {
  try {
    return { ok: true, estimatedOutput: await stablecoins.qusdPayout(amount, { fresh }) };
  } catch {
    return askLater("Couldn't price the qUSD payout right now. Try again in a moment.");
  }
}

function askLater(message: string): PayVerdict {
  return { ok: false, retryable: true, message };
}

function boundsOf(error: unknown): { min: number; max: number } {
  const { min, max } = payloadOf(error);
  return { min: num(min), max: num(max) };
}

function payloadOf(error: unknown): Record<string, unknown> {
  return asRecord(error instanceof ProviderError ? error.payload : null);
}
