/*
 * Checks that typed amounts become whole token units without rounding, and that unusable ones are
 * refused with a reason.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { amountProblem, toUnits } from "../../../../app/main/swap/deposits/amounts.js";
import { TOKENS } from "../../../../app/main/swap/deposits/tokens.js";

test("deposits an amount exactly as it was typed, or refuses it with the reason", () => {
  // The row with 9007199254740993 is 2^53 + 1, which a JavaScript number can't hold, so the text
  // must not pass through one. A seventh decimal is accepted if it is zero.
  const exact: [string | number, bigint][] = [
    ["1.5", 1_500_000n],
    ["0.000001", 1n],
    [".5", 500_000n],
    ["1.1234560", 1_123_456n],
    ["9007199254740993.000001", 9_007_199_254_740_993_000_001n],
    [12.25, 12_250_000n],
  ];
  for (const [amount, units] of exact) {
    assert.equal(amountProblem(amount, TOKENS.USDT), null);
    assert.equal(toUnits(amount, 6), units);
  }

  // The amount has 52 characters, and the message quotes the first 40 followed by an ellipsis.
  const long = `0.${"1".repeat(50)}`;
  const refused: [string, RegExp][] = [
    ["1.1234567", /^USDT amounts have at most 6 decimal places, and 1\.1234567 has more\./],
    [long, new RegExp(`and ${long.slice(0, 40)}… has more`)],
    ["0", /greater than zero/],
    ["-2", /greater than zero/],
    ...["abc", "1e3", "1,5", "", ".", " 1", "1.5\n"].map((text): [string, RegExp] => [
      text,
      /is not a number the wallet can read/,
    ]),
  ];
  for (const [amount, reason] of refused)
    assert.match(amountProblem(amount, TOKENS.USDT) ?? "", reason, JSON.stringify(amount));
});
