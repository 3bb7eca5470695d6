import assert from "node:assert/strict";
import { test } from "node:test";
import {
  groupThousands,
  readSendAmount,
  stepAmountText,
} from "../../../../app/renderer/lib/send/send-amount.js";

const COIN = 10n ** 12n;
const dollars = { usdMode: true, ticker: "ZANO", priceUsd: 8.12 };

test("reads a typed amount exactly, and dollars at the current price", () => {
  const cases = [
    [{ text: " 0.000000000001 " }, 1n],
    [{ text: "98765432109.123456789012" }, 98_765_432_109_123_456_789_012n],
    [{ text: "1.23456", decimalPoint: 4 }, "decimals"],
    [{ text: "1,5" }, "format"],
    [{ text: "" }, "empty"],
    // 5 / 8.12 = 0.61576354679802955…
    [{ ...dollars, text: "5" }, 615_763_546_798n],
    [{ ...dollars, text: "5.001" }, "decimals"],
    [{ ...dollars, text: "0.01", priceUsd: 1e11 }, "zero"],
    [{ ...dollars, text: "5", priceUsd: null }, "price"],
    [{ ...dollars, text: "5", priceUsd: NaN }, "price"],
    [{ ...dollars, text: "5", priceUsd: -1 }, "price"],
  ] as const;
  for (const [field, expected] of cases) {
    const reading = readSendAmount(field);
    assert.equal(reading.ok ? reading.atomic : reading.reason, expected, JSON.stringify(field));
  }
});

test("a step of the wheel is a hundredth, between zero and the maximum", () => {
  const cases = [
    [{ text: "", up: true }, "0.01"],
    [{ text: "", up: false }, "0"],
    [{ text: "0.005", up: false }, "0"],
    [{ text: "1.5", up: true, maxAtomic: 1_505_000_000_000n }, "1.505"],
    [{ text: "400.01", up: true, maxAtomic: 400n * COIN }, "400.01"],
    [{ text: "400.01", up: false, maxAtomic: 400n * COIN }, "400"],
    // While all coins are pending, there is no maximum.
    [{ text: "25", up: true, maxAtomic: 0n }, "25.01"],
    [{ text: "3", up: true, decimalPoint: 1 }, "3.1"],
    [{ text: "3", up: false, decimalPoint: 0 }, "2"],
    [{ ...dollars, text: "7.99", up: true }, "8"],
    [{ ...dollars, text: "8.11", up: true, maxAtomic: COIN }, "8.12"],
    [{ ...dollars, text: "8.12", up: true, maxAtomic: COIN }, "8.12"],
  ] as const;
  for (const [field, expected] of cases) assert.equal(stepAmountText(field), expected);
});

test("groups thousands in the whole part only", () => {
  const texts = ["123", "1234", "1234567.1234567", "0.0001"].map(groupThousands);
  assert.deepEqual(texts, ["123", "1,234", "1,234,567.1234567", "0.0001"]);
});
