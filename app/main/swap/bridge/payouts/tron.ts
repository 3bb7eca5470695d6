// USDT on Tron. A flat bridge fee is deducted from the payout, and moves with Ethereum's gas price. If it
// outgrows the amount before the payout, only support can recover the money, hence a minimum well above the
// fee.
import type { SwapQuote, SwapSide } from "../../../../contract/records/swap.js";
import { ProviderError } from "../../provider.js";
import { asRecord, num } from "../../read-values.js";
import { roundUpQusd } from "../amounts.js";
import type { EstimateOptions, Estimates } from "../estimates.js";
import { normalizedQuote } from "../replies.js";
import { envelopePayload } from "../transport.js";

const TRON_FEE_HEADROOM = 2;
export const TRON_FALLBACK_MIN_QUSD = 30;
const TRON_FEE_MEMORY_MS = 5 * 60_000;

export interface TronEstimate {
  /** In USDT; may be 0 or less for an amount that hardly covers the fee. */
  estimatedOutput: number;
  /** In USDT. */
  bridgeFee: number;
  /** The price of one USDT, in qUSD. */
  rateApplied: number;
  minQusd: number;
}

export function createTronPayouts(estimates: Estimates, now: () => number = Date.now) {
  let lastFee = { fee: 0, at: 0 };

  function tronPayoutEstimate(amount: number, options: EstimateOptions): Promise<TronEstimate> {
    return estimates.hold(`QUSD/ZANO->TRON/${amount}`, options, async () => {
      // The bridge pays out nothing but USDT there, and refuses a request that names it.
      const body = { amount, inputAsset: "QUSD", inputNetwork: "ZANO", outputNetwork: "TRON" };
      const answer = envelopePayload(await estimates.request(body), "fee-estimate");
      const payload = asRecord(answer.payload);
      const [bridgeFee, rateApplied] = [num(payload.bridgeFee), num(payload.rateApplied)];
      if (bridgeFee <= 0 || rateApplied <= 0) {
        throw new ProviderError("DazodadOrozur returned no usable Tron estimate", 502, answer);
      }
      lastFee = { fee: bridgeFee, at: now() };
      const estimatedOutput = num(payload.estimatedOutput);
      return { estimatedOutput, bridgeFee, rateApplied, minQusd: tronMinQusd(bridgeFee) };
    });
  }

  function rememberedFloor(): number {
    const age = now() - lastFee.at;
    return tronMinQusd(age >= 0 && age < TRON_FEE_MEMORY_MS ? lastFee.fee : 0);
  }

  /** Translates a failed estimate into what it means for the amount. */
  async function price(amount: number, options: EstimateOptions): Promise<TronEstimate> {
    try {
      return await tronPayoutEstimate(amount, options);
    } catch (error) {
      const status = error instanceof ProviderError ? error.status : 0;
      if (status === 400) throw belowFloor(rememberedFloor());
      const unpriced = { min: TRON_FALLBACK_MIN_QUSD, unpriced: true };
      if (amount < TRON_FALLBACK_MIN_QUSD) throw belowFloor(unpriced.min, { unpriced: true });
      throw new ProviderError(
        "Tron bridge fee unavailable right now — try again shortly.",
        status || 502,
        { code: "TRON_UNPRICED", ...unpriced },
      );
    }
  }

  /** Throws for an amount of qUSD that the fee might use up, or that can't be priced. */
  async function guardTronPayout(
    amount: number,
    options: EstimateOptions = {},
  ): Promise<TronEstimate> {
    const estimate = await price(amount, options);
    if (amount < estimate.minQusd) throw belowFloor(estimate.minQusd);
    return estimate;
  }

  /** The qUSD to send for a wanted payout in USDT. The caller still has to check them with `guardTronPayout`. */
  async function tronDepositForPayout(
    payout: number,
    options: EstimateOptions = {},
  ): Promise<number> {
    const probe = await price(payout + TRON_FALLBACK_MIN_QUSD, options);
    return roundUpQusd((payout + probe.bridgeFee) * probe.rateApplied);
  }

  async function tronPayoutQuote(amount: number, side: SwapSide): Promise<SwapQuote> {
    const deposit = side === "send" ? amount : await tronDepositForPayout(amount);
    const { estimatedOutput, bridgeFee, minQusd } = await guardTronPayout(deposit);
    return normalizedQuote({
      amountFrom: deposit,
      amountTo: estimatedOutput,
      min: minQusd,
      feePct: ((deposit - estimatedOutput) / deposit) * 100,
      bridgeFee,
      bridgeFeeAsset: "USDT",
    });
  }

  return { guardTronPayout, tronDepositForPayout, tronPayoutQuote };
}

/** The least qUSD for a payout at this fee; 0 stands for an unknown fee. */
function tronMinQusd(fee: number): number {
  return fee > 0 ? Math.ceil(TRON_FEE_HEADROOM * fee) : TRON_FALLBACK_MIN_QUSD;
}

function tronFloorMessage(min: number): string {
  return `A Tron payout has to clear the flat bridge fee. Send at least ${min} qUSD or pay out on Ethereum instead.`;
}

function belowFloor(min: number, { unpriced = false } = {}): ProviderError {
  const minReason = tronFloorMessage(min);
  const payload = { code: "TRON_BELOW_MINIMUM", min, minReason, ...(unpriced && { unpriced }) };
  return new ProviderError(minReason, 400, payload);
}
