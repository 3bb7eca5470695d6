/*
 * Checks how quotes are ranked, how refusals are told apart and how fees are worded. The ranking
 * and fee tables each produce one test per entry.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { SwapQuoteRow, SwapRefusal, SwapSide } from "../../../../app/contract/records/swap.js";
import {
  type GoodQuote,
  isPairUnsupportedQuote,
  quoteFeeText,
  sortQuotes,
} from "../../../../app/renderer/lib/swap/quote-rows.js";

const row = (provider: string, fields: object) => ({ provider, ...fields }) as SwapQuoteRow;

/**
 * When sending, costs come off the payout: c pays 12 and leads, but with costs of 3 it falls to 9,
 * behind 11 and 10. When receiving, they are added to the price: b asks 4 and leads, but at 6 it
 * falls behind a at 5.
 */
const orders: [SwapSide, costs: Record<string, number>, string][] = [
  ["send", {}, "cab"],
  ["send", { c: 3 }, "abc"],
  ["receive", {}, "bac"],
  ["receive", { b: 2 }, "abc"],
];
for (const [side, costs, expected] of orders) {
  const told = Object.keys(costs).join() || "none";
  test(`the best quote for the amount to ${side} comes first, after the costs of ${told}`, () => {
    const quotes = [
      row("a", { ok: true, amountFrom: 5, amountTo: 11 }),
      row("b", { ok: true, amountFrom: 4, amountTo: 10 }),
      row("c", { ok: true, amountFrom: 8, amountTo: 12 }),
    ] as GoodQuote[];
    const sorted = sortQuotes(quotes, side, ({ provider }) => costs[provider] ?? 0);
    assert.equal(sorted.map(({ provider }) => provider).join(""), expected);
  });
}

test("distinguishes an unsupported pair from an amount out of bounds", () => {
  // A refused pair that comes with a minimum of 50 would work for a larger amount, so it isn't
  // unsupported.
  const failed = (refusal: SwapRefusal, min = 0) => row("a", { ok: false, refusal, min, max: 0 });
  assert.equal(isPairUnsupportedQuote(failed("pair")), true);
  assert.equal(isPairUnsupportedQuote(failed("pair", 50)), false);
  assert.equal(isPairUnsupportedQuote(failed("busy")), false);
});

/**
 * A tiny fee rounds to 0% but is still mentioned. A bridge fee gets two decimals and its asset in
 * capitals.
 */
const fees: [Parameters<typeof quoteFeeText>[0], string][] = [
  [{ feePct: 0.2 }, "0.2% fee"],
  [{ feePct: 0.001 }, "0% fee"],
  [{ feePct: 0, bridgeFee: 3 }, ""],
  [
    { feePct: 0.3, bridgeFee: 2.5, bridgeFeeAsset: "usdt" },
    "0.3% fee · incl. 2.50 USDT flat bridge fee",
  ],
];
for (const [quoted, expected] of fees) {
  test(`a fee reads "${expected}"`, () => assert.equal(quoteFeeText(quoted), expected));
}
