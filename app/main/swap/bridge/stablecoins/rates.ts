import { createHeldAnswer } from "../../held-answer.js";
import { ProviderError } from "../../provider.js";
import { asRecord, num } from "../../read-values.js";
import type { EstimateOptions } from "../estimates.js";
import { type AskBridge, envelopePayload } from "../transport.js";

const RATES_TTL_MS = 60_000;

/** The bridge takes every dollar stablecoin for one DAI. */
export interface BridgeRates {
  /** DAI that one qUSD costs when it is paid out. */
  buy: number;
  /** qUSD credited for one DAI. */
  sell: number;
  /** The operator's further fee on a deposit, as a fraction. */
  swapFee: number;
  /** In dollars, rounded to cents; 0 while the bridge has none. */
  zanoPrice: number;
  /** As a fraction. */
  zanoSwapFee: number;
}

/** Fails when the bridge can't be asked or has no rates. */
export function createRates(
  ask: AskBridge,
  now?: () => number,
): (options?: EstimateOptions) => Promise<BridgeRates> {
  const rates = createHeldAnswer(async () => {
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
