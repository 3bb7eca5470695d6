import { createCachedAnswer } from "../../cached-answer.js";
import { ProviderError } from "../../provider.js";
import { asRecord, num } from "../../read-values.js";
import type { EstimateOptions } from "../estimates.js";
import { type AskBridge, envelopePayload } from "../transport.js";

const RATES_TTL_MS = 60_000;

/** The bridge values every dollar stablecoin at one DAI. */
export interface BridgeRates {
  /** The price of one qUSD in DAI, for payouts. */
  buy: number;
  /** The qUSD credited for one DAI. */
  sell: number;
  /** An additional fee that the operator takes on a deposit, as a fraction. */
  swapFee: number;
  /** In dollars, rounded to cents; 0 while the bridge has no price. */
  zanoPrice: number;
  /** As a fraction. */
  zanoSwapFee: number;
}

/** Throws if the bridge can't be reached or has no rates. */
export function createRates(
  ask: AskBridge,
  now?: () => number,
): (options?: EstimateOptions) => Promise<BridgeRates> {
  const rates = createCachedAnswer(async () => {
    const answer = envelopePayload(await ask("/rates"), "rates");
    return { value: readRates(answer), lifeMs: RATES_TTL_MS };
  }, now);
  return (options) => rates.get(options);
}

function readRates(answer: Record<string, unknown>): BridgeRates {
  const payload = asRecord(answer.payload);
  const [buy, sell] = [num(payload.buy), num(payload.sell)];
  if (buy <= 0 || sell <= 0) {
    throw new ProviderError("DazodadOrozur returned no usable rate", 502, answer);
  }
  return {
    buy,
    sell,
    swapFee: num(payload.swapFee),
    zanoPrice: num(payload.zanoPrice),
    zanoSwapFee: num(payload.zanoSwapFee),
  };
}
