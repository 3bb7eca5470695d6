import assert from "node:assert/strict";
import { test } from "node:test";
import { groupThousands, readSendAmount } from "../../../../app/renderer/lib/send/send-amount.js";

const dollars = { usdMode: true, ticker: "ZANO", priceUsd: 8.12 };

test("reads a typed amount exactly, and dollars at the current price", () => {
  const cases = [
    [{ text: " 0.000000000001 " }, 1n],
    [{ text: "98765432109.123456789012" }, 98_765_432_109_123_456_789_012n],
    [{ text: "1.23456", decimalPoint: 4 }, "decimals"],
    [{ text: "1,5" }, 1_500_000_000_000n],
    [{ text: "1,000" }, "format"],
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

test("groups thousands in the whole part only", () => {
  const texts = ["123", "1234", "1234567.1234567", "0.0001"].map(groupThousands);
  assert.deepEqual(texts, ["123", "1,234", "1,234,567.1234567", "0.0001"]);
});
