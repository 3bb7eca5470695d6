// The fee rates that the Send form offers. They only help the user choose: the engine estimates again for each
// payment.
import { formatUsd } from "../../lib/amounts/dollars.js";
import { createListeners } from "../../lib/listeners.js";
import {
  FEE_TIERS,
  getFeeChoice,
  readCustomRate,
  showFeeRate,
  showFeeWorth,
} from "../../lib/send/fee-cards.js";
import { SATS_PER_BTC } from "../amounts.js";
import { getBtcPriceUsd } from "../price.js";
import { state } from "../state.js";

/** The size of a payment with one input and one change output, as most have. */
const TYPICAL_TX_VBYTES = 140;

const listeners = createListeners("fees");

/** Called whenever the network has reported its fees. */
export const onFeeTiers = listeners.add;

/** Never throws. Without an answer, the rates stay as they are. */
export async function refreshFeeTiers(): Promise<void> {
  const answer = await bitcoin.estimateFee().catch(() => null);
  if (!answer) return;
  state.feeTiers = answer.tiers;
  for (const tier of FEE_TIERS) showFeeRate(tier, `${formatFeeRate(answer.tiers[tier])} sat/vB`);
  listeners.tell();
}

/** Called when the price, the rates, the typed rate or the payment's size have changed. */
export function paintFeeWorth(vsize = TYPICAL_TX_VBYTES): void {
  const worthAt = (rate: number | null) => feeUsdEstimate(rate, vsize);
  for (const tier of FEE_TIERS) showFeeWorth(tier, worthAt(state.feeTiers?.[tier] ?? null));
  showFeeWorth("custom", worthAt(readCustomRate()));
}

/** Null while the network's rates aren't known, or if the typed rate isn't valid. */
export function getChosenRate(): number | null {
  const tier = getFeeChoice();
  return tier === "custom" ? readCustomRate() : (state.feeTiers?.[tier] ?? null);
}

export function formatFeeRate(rate: number): string {
  if (!(rate > 0)) return "—";
  return rate < 10 ? rate.toFixed(1) : String(Math.round(rate));
}

function feeUsdEstimate(rate: number | null, vsize: number): string {
  const price = getBtcPriceUsd();
  if (!price || !rate || !vsize) return "";
  return formatUsd(((rate * vsize) / SATS_PER_BTC) * price, { isRough: true });
}
