/*
 * Checks the text for dollar values and prices around the limits where its form changes.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  approxWorth,
  formatPrice,
  formatUsd,
} from "../../../../app/renderer/lib/amounts/dollars.js";

test("shows dust as worth something, and no figure without a price", () => {
  // An amount between zero and a cent is never shown as nothing, and its `<` takes the place of
  // the `≈`.
  const cases: [dollars: number, exact: string, rough: string, withoutSign: string][] = [
    [0, "$0.00", "≈ $0.00", "0.00"],
    [0.000001, "< $0.01", "< $0.01", "< 0.01"],
    [0.0099, "< $0.01", "< $0.01", "< 0.01"],
    [0.01, "$0.01", "≈ $0.01", "0.01"],
    [1234.5, "$1,234.50", "≈ $1,234.50", "1,234.50"],
  ];
  for (const [dollars, ...texts] of cases) {
    const styles = [{}, { isRough: true }, { sign: "" }] as const;
    assert.deepEqual(
      styles.map((style) => formatUsd(dollars, style)),
      texts,
    );
  }
  // With 8 decimals this is 1.5 coins, and at 2 dollars each they are worth 3.
  assert.equal(approxWorth(150_000_000n, 8, 2), "≈ $3.00");
  assert.equal(approxWorth(150_000_000n, 8, null), "");
});

test("shows a price below a dollar with more decimals", () => {
  // Below a dollar there are four decimals, above it two.
  const prices = [0.00123, 0.5234, 42.1, 3120.456].map(formatPrice);
  assert.deepEqual(prices, ["$0.0012", "$0.5234", "$42.10", "$3,120.46"]);
});
