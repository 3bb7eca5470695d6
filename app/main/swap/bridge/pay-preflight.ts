// The last check of a payout before its deposit is sent, while the money is still the user's: prices, fees, limits
// and switches may have changed since the order was made.
import type { PayVerdict, SwapPair } from "../../../contract/records/swap.js";
import { ProviderError } from "../provider.js";
import { asRecord } from "../read-values.js";
import { fmtAmount, STABLECOIN_DECIMALS } from "./amounts.js";
import type { Coin } from "./coins/coins.js";
import { assetKeys, findCoinLeg, isSignedDeposit, QUSD_KEY, ZANO_PAYOUT_KEY } from "./pairs.js";
import type { BridgeParts } from "./parts.js";
import { zanoMaxInput } from "./stablecoins/quotes.js";

type Payment = SwapPair & { amount: number };

interface Payout {
  /** The name in messages to the user. */
  name: string;
  /** Resolves to nothing if the bridge is sure to pay, but doesn't say how much. Rejects if it might not pay. */
  price: () => Promise<number | undefined>;
}

const fresh = true;

/** Never rejects. */
export async function payPreflight(parts: BridgeParts, payment: Payment): Promise<PayVerdict> {
  const payout = await findPayout(parts, payment);
  if (!payout) return { ok: true };
  try {
    return { ok: true, estimatedOutput: await payout.price() };
  } catch (error) {
    return explain(error, payout.name);
  }
}

/** Null for a pair that isn't checked. */
async function findPayout(parts: BridgeParts, payment: Payment): Promise<Payout | null> {
  const { registry, ethereum, stablecoins } = parts;
  const { amount, coinTo } = payment;
  const { from, to } = assetKeys(payment);
  if (isSignedDeposit(payment)) {
    return to === ZANO_PAYOUT_KEY
      ? { name: "ZANO", price: () => priceZano(parts, payment) }
      : { name: "qUSD", price: () => stablecoins.qusdPayout(amount, { fresh }) };
  }
  if (from !== QUSD_KEY) return null;
  const coin = findCoinLeg(payment)?.coin;
  if (coin) return { name: coin.name, price: () => priceCoin(parts, coin, amount) };
  const target = (await registry.payoutTargets()).get(to);
  return {
    name: target?.symbol ?? coinTo,
    async price() {
      if (!target) throw new Error("The bridge doesn't list this token.");
      if (target.chain === "TRON") return priceOnTron(parts, amount);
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
): Promise<number | undefined> {
  try {
    return (await parts.tron.guardTronPayout(amount, { fresh })).estimatedOutput;
  } catch (error) {
    const { code, unpriced } = payloadOf(error);
    if (unpriced && !isLastTry) return priceOnTron(parts, amount, true);
    if (code === "TRON_UNPRICED") return undefined;
    throw error;
  }
}

/** A deposit above the maximum is neither paid out nor returned, so an unknown maximum means no. */
async function priceZano({ stablecoins }: BridgeParts, payment: Payment): Promise<number> {
  const { amount } = payment;
  const symbol = payment.coinFrom.toUpperCase();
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
