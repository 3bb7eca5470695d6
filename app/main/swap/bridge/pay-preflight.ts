// The last look at a payout before its deposit is sent, while the money is still the user's: fees, limits and
// switches may have moved since the order was made.
import type { PayVerdict, SwapPair } from "../../../bridge/records/swap.js";
import { ProviderError } from "../provider.js";
import { fmtAmount, STABLECOIN_DECIMALS } from "./amounts.js";
import { assetKeys, DEPOSITABLE, QUSD_KEY, ZANO_PAYOUT_KEY } from "./asset-keys.js";
import type { Coin } from "./coins.js";
import { findCoinLeg } from "./quotes.js";
import { asRecord, num } from "./read-values.js";
import type { StablecoinBridge } from "./stablecoin-bridge.js";
import { zanoMaxInput } from "./stablecoin-deposit.js";
import { TRON_FALLBACK_MIN_QUSD } from "./tron-payout.js";

const fresh = true;

/** Never fails. */
export async function payPreflight(
  bridge: StablecoinBridge,
  request: SwapPair & { amount: number },
): Promise<PayVerdict> {
  const { amount } = request;
  const { from, to } = assetKeys(request);
  if (!(amount > 0)) return { ok: true };
  const leg = findCoinLeg(request);
  if (leg?.side === "payout") return checkCoinPayout(bridge, leg.coin, amount);
  if (from === QUSD_KEY && to === "USDT/TRX") return checkTronPayout(bridge, amount);
  if (DEPOSITABLE.has(from) && to === ZANO_PAYOUT_KEY) return checkZanoPayout(bridge, request);
  return { ok: true };
}

async function checkCoinPayout(
  { switches, coins }: StablecoinBridge,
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

/** A moment without an answer mustn't turn a good order into one that is too small, so it gets a second try. */
async function checkTronPayout(
  bridge: StablecoinBridge,
  amount: number,
  isLastTry = false,
): Promise<PayVerdict> {
  try {
    const estimate = await bridge.tron.guardTronPayout(amount, { fresh });
    const { minQusd: min, bridgeFee, estimatedOutput } = estimate;
    return { ok: true, min, bridgeFee, estimatedOutput };
  } catch (error) {
    const { code, unpriced } = payloadOf(error);
    if (unpriced && !isLastTry) return checkTronPayout(bridge, amount, true);
    const min = boundsOf(error).min || TRON_FALLBACK_MIN_QUSD;
    if (code === "TRON_UNPRICED") return { ok: true, min, unpriced: true };
    return { ok: false, min, message: (error as Error).message };
  }
}

/** What is deposited above the maximum is neither paid out nor sent back, so not knowing it is a no. */
async function checkZanoPayout(
  { deposits }: StablecoinBridge,
  { coinFrom, amount }: SwapPair & { amount: number },
): Promise<PayVerdict> {
  const symbol = coinFrom.toUpperCase();
  try {
    const estimate = await deposits.zanoPayoutEstimate(symbol, amount, { fresh });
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
