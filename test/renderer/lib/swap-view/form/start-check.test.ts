import assert from "node:assert/strict";
import { test } from "node:test";
import type { GoodQuote } from "../../../../../app/renderer/lib/swap/quote-rows.js";
import {
  checkQuote,
  type QuoteCheck,
} from "../../../../../app/renderer/lib/swap-view/form/start-check.js";

const QUOTE: GoodQuote = {
  provider: "exolix",
  name: "Exolix",
  ok: true,
  amountFrom: 100,
  amountTo: 99,
  rate: 0.99,
  rateType: "float",
  min: 50,
  max: 1234.56789,
  etaMinutes: 10,
};
const HOLDING = { ticker: "USDT", decimals: 6, maxAtomic: 500_000_000n, balanceText: "500 USDT" };
const RANGE = "Min 50 USDT (≈ $50.00) — Max 1,234.56 USDT (≈ $1,234.56)";

function check(quote: Partial<GoodQuote>, rest: Partial<QuoteCheck> = {}): [string, boolean] {
  const { note, canStart } = checkQuote({
    quote: { ...QUOTE, ...quote },
    send: "100",
    receive: "99",
    holding: null,
    ticker: "USDT",
    payoutTicker: "qUSD",
    priceUsd: 1,
    isRefundMissing: false,
    loss: "",
    isReduced: false,
    gasUsd: 0,
    ...rest,
  });
  return [note, canStart];
}

test("a single note says what prevents a swap, or what it costs besides the rate", () => {
  const needsRefund = { requiresRefundAddress: true };
  const refundNote = "Exolix needs a refund address on the network you're sending from.";
  const signed = { requiresExternalWallet: "ethereum" as const };
  const gasNote = "Gas can reach $150.00 — more than this $100.00 deposit is worth.";
  const flatFee = { feePct: 11.6, bridgeFee: 2.5, bridgeFeeAsset: "usdt" };
  const feeNote =
    "Bridge fee: 11.6% of this payout — a flat 2.50 USDT is deducted before it lands.";
  const shortfall = "Not enough USDT. You can swap up to 500 USDT.";

  const cases: [quote: Partial<GoodQuote>, rest: Partial<QuoteCheck>, ...[string, boolean]][] = [
    [{}, {}, RANGE, true],
    [{}, { send: "49.99999999" }, RANGE, false],
    [{}, { send: "1234.56" }, RANGE, true],
    [{}, { send: "1234.57" }, RANGE, false],
    [{}, { send: "1234.57", holding: HOLDING }, shortfall, false],
    [{ min: 0, max: 0 }, {}, "", true],
    [needsRefund, { isRefundMissing: true }, refundNote, false],
    [needsRefund, {}, RANGE, true],
    [signed, { gasUsd: 150 }, gasNote, true],
    [signed, { gasUsd: 90 }, RANGE, true],
    [flatFee, {}, feeNote, true],
    [{ ...flatFee, feePct: 0.8 }, {}, RANGE, true],
    [{}, { loss: "A loss." }, "A loss.", true],
    [flatFee, { loss: "A loss." }, "A loss.", true],
    [needsRefund, { loss: "A loss.", isRefundMissing: true }, refundNote, false],
  ];
  for (const [quote, rest, ...expected] of cases) assert.deepEqual(check(quote, rest), expected);
});
