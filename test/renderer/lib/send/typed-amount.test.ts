import assert from "node:assert/strict";
import { test } from "node:test";
import { toAtomic, toPayable } from "../../../../app/renderer/lib/send/typed-amount.js";

const ether = {
  name: "Ethereum",
  ticker: "ETH",
  decimalPoint: 18,
  recentPriceUsd: 2000,
  isPriceDoubted: false,
};
const bitcoin = { ...ether, ticker: "BTC", decimalPoint: 8 };
const typed = (text: string, usdMode = false) => ({ text, usdMode });

test("reads a comma as a decimal point, unless it may separate thousands", () => {
  const cases: [text: string, atomic: bigint | null][] = [
    ["1,5", 150_000_000n],
    ["0,125", 12_500_000n],
    ["1,2345", 123_450_000n],
    ["1234,567", 123_456_700_000n],
    [" 1,5 ", 150_000_000n],
    ["0,500", 50_000_000n],
    [".5", 50_000_000n],
    [",5", 50_000_000n],
    ["1,000", null],
    ["1.000,5", null],
    ["1 000,5", null],
    [" 999,999 ", null],
    ["1,000.5", null],
    ["1,000,000", null],
    ["00,125", null],
  ];
  for (const [text, expected] of cases) {
    const reading = toAtomic(typed(text), bitcoin);
    assert.equal(reading.ok ? reading.atomic : null, expected, text);
    if (expected !== null) {
      assert.equal(toPayable(typed(text), bitcoin), expected, text);
      continue;
    }
    assert.throws(() => toPayable(typed(text), bitcoin), {
      message: /^A comma can mean thousands or decimals\..+ 1\.5\.$/,
      fieldId: "sendAmount",
    });
  }
  assert.throws(() => toPayable(typed("1,000", true), bitcoin), /thousands or decimals/);
});

test("dollars buy at most eight decimals of a coin", () => {
  const cases = [
    ["100", 2000, 50_000_000_000_000_000n],
    ["100", 2345.67, 42_631_740_000_000_000n],
  ] as const;
  for (const [text, recentPriceUsd, atomic] of cases) {
    assert.equal(toPayable(typed(text, true), { ...ether, recentPriceUsd }), atomic);
  }
  const unpriced = { ...ether, recentPriceUsd: null };
  assert.throws(() => toPayable(typed("100", true), unpriced), /no recent Ethereum price/);
  const doubted = { ...unpriced, isPriceDoubted: true };
  assert.throws(() => toPayable(typed("100", true), doubted), /price of ETH is being checked/);
  assert.equal(toPayable(typed("0.000000000000000001"), ether), 1n);
  assert.throws(() => toPayable(typed("0.0000000000000000001"), ether), /at most 18 decimal/);
});
