// A swap's amounts and rate, for the form and its confirmation.
import { atomicToDisplayString } from "../../lib/amounts/currency.js";
import { atomicFloorFromDecimal } from "../../lib/swap/amounts.js";
import type { InnerFigures } from "../../lib/swap-view/form/inner-swaps.js";
import type { PairSide } from "../../lib/swap-view/form/pair-rules.js";
import { findAsset, type SwapOfferTerms } from "./offer.js";
import { getKnownPairs, resolvePair } from "./pairs.js";

/** Significant digits, enough for an estimate of any size. */
const ESTIMATE_DIGITS = 6;

/** Uses the server's last prices. */
export function estimateSwap(
  { from, to }: Record<PairSide, { assetId?: string }>,
  amount: string,
): InnerFigures {
  const [sent, received] = [findAsset(from.assetId ?? ""), findAsset(to.assetId ?? "")];
  const pair = sent && received && resolvePair(sent.ticker, received.ticker, getKnownPairs());
  if (!pair) return { receives: "", rate: "", max: "" };
  const { pricePerSendUnit, maxSendInSendUnits } = pair;
  const estimate = Number((Number(amount) * pricePerSendUnit).toPrecision(ESTIMATE_DIGITS));
  return {
    receives: toAmountText(estimate, received.decimals),
    rate: describeRate(sent.ticker, received.ticker, pricePerSendUnit),
    max: toAmountText(maxSendInSendUnits, sent.decimals),
  };
}

/** Returns the full amount that the offer pays, and the rate between both sides. */
export function describeOffer({ send, receive }: SwapOfferTerms): InnerFigures {
  return {
    receives: receive.amount,
    rate: describeRate(send.ticker, receive.ticker, Number(receive.amount) / Number(send.amount)),
    max: estimateSwap({ from: send, to: receive }, send.amount).max,
  };
}

function describeRate(sent: string, received: string, rate: number): string {
  const maximumFractionDigits = rate >= 1 ? 6 : 8;
  return `1 ${sent} ≈ ${rate.toLocaleString("en-US", { maximumFractionDigits })} ${received}`;
}

function toAmountText(amount: number, decimals: number): string {
  const atomic = atomicFloorFromDecimal(amount, decimals);
  return atomic ? atomicToDisplayString(atomic, decimals) : "";
}
