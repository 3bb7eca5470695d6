import assert from "node:assert/strict";
import { test } from "node:test";
import type { SwapQuoteRow, SwapSide } from "../../../../app/contract/records/swap.js";
import {
  isPairUnsupportedQuote,
  quoteFeeText,
  sortQuotes,
} from "../../../../app/renderer/lib/swap/quote-rows.js";

const row = (provider: string, fields: object) => ({ provider, ...fields }) as SwapQuoteRow;

const orders: [SwapSide, SwapQuoteRow[], string][] = [
  [
    "send",
    [
      row("a", { ok: true, amountTo: 10 }),
      row("b", { ok: false }),
      row("c", { ok: true, amountTo: 12 }),
      row("d", { ok: true, amountTo: 0 }),
    ],
    "cabd",
  ],
  [
    "receive",
    [
      row("a", { ok: true, amountFrom: 5 }),
      row("b", { ok: true, amountFrom: 4 }),
      row("c", { ok: true, amountFrom: 0 }),
      row("d", { ok: false }),
    ],
    "bacd",
  ],
];
for (const [side, rows, expected] of orders) {
  test(`the best quote comes first for the amount to ${side}`, () => {
    assert.equal(
      sortQuotes(rows, side)
        .map(({ provider }) => provider)
        .join(""),
      expected,
    );
  });
}

test("distinguishes an unsupported pair from an amount out of bounds", () => {
  const failed = (error: string, min = 0) => row("a", { ok: false, error, min, max: 0 });
  for (const error of ["Pair is inactive", "NoPair: No such pair available", "not\nSupported"]) {
    assert.equal(isPairUnsupportedQuote(failed(error)), true, error);
  }
  assert.equal(isPairUnsupportedQuote(failed("pair not supported", 50)), false);
  assert.equal(isPairUnsupportedQuote(failed("The service is busy")), false);
});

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
