/*
 * Checks the conversion between atomic amounts and decimal text in both directions, without loss
 * for numbers beyond what a float holds. For text that is no amount, `parseAmountToAtomic` gives
 * 0n and `readAmount` a reason, so one list of bad texts serves both.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  atomicToDisplayString,
  parseAmountToAtomic,
  readAmount,
} from "../../../../app/renderer/lib/amounts/currency.js";

test("writes atomic amounts exactly, or rounded half up to fewer places", () => {
  // The arguments are the amount, its decimals, 12 if left out, and the most places to show. Zeros
  // at the end are dropped after rounding: 0.999996 to four places is 1.0000, written as 1. What
  // isn't a whole number comes back as it was.
  const cases: [Parameters<typeof atomicToDisplayString>, string][] = [
    [[12_500_000_000_000n], "12.5"],
    [["3000000000000"], "3"],
    [[0], "0"],
    [[1_234_567_890_000n], "1.23456789"],
    [[1_234_567_890_000n, 12, 4], "1.2346"],
    [[1_234_567_890_000n, 12, 12], "1.23456789"],
    [[999_996_000_000n, 12, 4], "1"],
    [[15n, 1, 0], "2"],
    [[-15n, 1], "-1.5"],
    [[7n, 0], "7"],
    [[2n ** 80n, 18], "1208925.819614629174706176"],
    [["abc"], "abc"],
    [[1.5], "1.5"],
  ];
  for (const [args, expected] of cases) assert.equal(atomicToDisplayString(...args), expected);
});

test("accepts only digits with at most one dot as an amount", () => {
  // Decimals beyond the limit are cut off, not rounded: 1.129 with two becomes 112.
  const cases: [text: string, decimals: number, atomic: bigint][] = [
    ["5", 4, 50_000n],
    ["5.", 4, 50_000n],
    [" .5 ", 12, 500_000_000_000n],
    ["1.129", 2, 112n],
    ["007.10", 1, 71n],
    ["12.9", 0, 12n],
    ["123456789012345678901234.5", 1, 1234567890123456789012345n],
  ];
  for (const [text, decimals, atomic] of cases) {
    assert.equal(parseAmountToAtomic(text, decimals), atomic, text);
  }
  // JavaScript's own conversions would read some of these as numbers, such as 1e3 and 0x10, so the
  // text has to be checked before it is converted.
  const others = [
    "",
    ".",
    "1.2.3",
    "-1",
    "+1",
    "1e3",
    "2.5e-1",
    "1,5",
    "0x10",
    "1 .5",
    "1\n2",
    "٣",
  ];
  for (const text of others) {
    assert.equal(parseAmountToAtomic(text, 12), 0n, text);
    assert.equal(readAmount(text).ok, false, text);
  }
});

test("reads a form's amount as typed, or refuses it with the reason", () => {
  assert.deepEqual(readAmount("5.", 4, "qUSD"), { ok: true, atomic: 50_000n });
  // Where parsing cuts extra decimals, the form refuses them: 1.00001 has five and only four are
  // allowed.
  const cases: [Parameters<typeof readAmount>, reason: string, message: string][] = [
    [["  "], "empty", "Enter an amount."],
    [
      ["1.5.2"],
      "format",
      "Write the amount using only digits and a dot for decimals, for example 1.5.",
    ],
    [
      ["1,000"],
      "format",
      "A comma can mean thousands or decimals. Write the amount using only digits and a dot for decimals, for example 1.5.",
    ],
    [["1.00001", 4, "qUSD"], "decimals", "qUSD amounts can have at most 4 decimal places."],
    [["1.25", 1], "decimals", "This amount can have at most 1 decimal place."],
    [["1.5", 0, "PIG"], "decimals", "PIG amounts must be whole numbers."],
    [["1.5", 0], "decimals", "This amount must be a whole number."],
    [["0.000", 4], "zero", "Amount must be greater than zero."],
  ];
  for (const [args, reason, message] of cases) {
    assert.deepEqual(readAmount(...args), { ok: false, reason, message });
  }
});
