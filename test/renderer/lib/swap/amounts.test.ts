/*
 * Checks the arithmetic between what a user types or a provider replies and the whole units a
 * wallet pays. Amounts pass through exact decimal text, then become bigint units, which are
 * compared with what can be spent and explained in a note when they exceed it. Most tests are
 * tables of input and expected output, so a new edge case is one more row.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  atomicFloorFromDecimal,
  atomicFromDecimal,
  formatSwapAmount,
  plainDecimal,
} from "../../../../app/renderer/lib/swap/amounts.js";
import {
  exceedsSpendable,
  maxInputString,
  swapShortfallNote,
} from "../../../../app/renderer/lib/swap/spendable.js";
import { typedSwapReply } from "../../../../app/renderer/lib/swap/typed-reply.js";

test("converts an amount in any notation into exact decimal text, or into nothing", () => {
  // Text keeps its digits while a number has already been rounded: 0.7 followed by sixteen nines
  // survives as a string, but as a number it is the double nearest to 0.8. A sum such as 0.1 + 0.2
  // loses its binary noise and becomes 0.3.
  const cases: [value: unknown, text: string][] = [
    [0.1 + 0.2, "0.3"],
    [1e-7, "0.0000001"],
    [1e21, `1${"0".repeat(21)}`],
    ["0010.500", "10.5"],
    [" 12 ", "12"],
    ["1e3", "1000"],
    ["1.5E-2", "0.015"],
    ["1e-61", `0.${"0".repeat(60)}1`],
    [`0.7${"9".repeat(16)}`, `0.7${"9".repeat(16)}`],
    [Number(`0.7${"9".repeat(16)}`), "0.8"],
  ];
  for (const [value, text] of cases) assert.equal(plainDecimal(value), text);

  // Empty text means there is no usable amount, and that includes zero. The length limits lie
  // between neighbouring rows: 1e-61 is accepted above and 1e-62 is not, and 61 whole digits are
  // too many.
  const none = ["1e-62", ".5", "5.", "-1", "1,000", "0x10", "0.000", "1".repeat(61), NaN, -1, null];
  for (const value of none) assert.equal(plainDecimal(value), "", String(value));
});

test("rounds a deposit to the nearest unit, and cuts a balance", () => {
  // With 4 decimals, 0.79999 is 7999.9 units: a deposit rounds to 8000, a balance is cut to 7999
  // so it never claims more than is there. 0.00005 is half a unit and rounds up to 1, while
  // 0.000049 rounds to zero units, which is null for a deposit but a valid 0n for a balance.
  const cases: [amount: string, nearest: bigint | null, floor: bigint | null][] = [
    ["0.79999", 8000n, 7999n],
    ["0.00005", 1n, 0n],
    ["0.000049", null, 0n],
    ["1.23456", 12346n, 12345n],
    ["ten", null, null],
  ];
  for (const [amount, nearest, floor] of cases) {
    assert.equal(atomicFromDecimal(amount, 4), nearest);
    assert.equal(atomicFloorFromDecimal(amount, 4), floor);
  }
  // The amount itself is fine; 37 decimals are refused.
  assert.equal(atomicFloorFromDecimal("1", 37), null);
});

test("never calls the maximum itself too much", () => {
  // The text has at most 8 decimals and is cut, not rounded: 987654399 units at 10 decimals are
  // 0.0987654399, shown as 0.09876543. Rounding up could produce a maximum that `exceedsSpendable`
  // then rejects. A negative maximum becomes "0".
  const maxima: [atomic: bigint, decimals: number, text: string][] = [
    [987654399n, 10, "0.09876543"],
    [-5n, 8, "0"],
    [123456789012345678n, 8, "1234567890.12345678"],
    [1234567n, 4, "123.4567"],
  ];
  for (const [atomic, decimals, text] of maxima) {
    assert.equal(maxInputString(atomic, decimals), text);
    assert.equal(exceedsSpendable(text, atomic, decimals), false);
  }
  // At 10 decimals this is 123456800 units, 11 more than the maximum of 123456789.
  assert.equal(exceedsSpendable("0.01234568", 123456789n, 10), true);
  assert.equal(exceedsSpendable(`1${"0".repeat(70)}`, 1n, 8), true);
  // Figures from a quote are compared without an exponent or rounding noise.
  assert.equal(exceedsSpendable(0.1 + 0.2, 3n * 10n ** 9n, 10), false);
  // At 8 decimals 2e-7 is 20 units, above the 10 available. Both numbers print with an exponent in
  // JavaScript, so they would be misread if their text were taken as it is.
  for (const amount of [2e-7, 1e21]) assert.equal(exceedsSpendable(amount, 10n, 8), true);
});

test("the note says what is missing", () => {
  // Each row overrides these defaults. When several reasons apply, the more basic one wins: an
  // empty wallet is reported as empty even if `stillLocked` is set. With 10 ZANO spendable the
  // amount of 2 fits, so just the fee note remains, and without an amount there is no note.
  const zano = { ticker: "ZANO", decimals: 12, maxAtomic: 0n, feeNote: "No fee." };
  const cases: [amount: string, spendable: object, note: string][] = [
    [
      "2",
      { maxAtomic: 1_500_000_000_000n, feeReserved: true },
      "Not enough ZANO. You can swap up to 1.5 ZANO after the network fee.",
    ],
    [
      "2",
      { maxAtomic: 1_500_000_000_000n, feeReserved: true, leavesCoins: true },
      "Your ZANO is spread over too many small coins to go out in one payment. You can swap up to 1.5 ZANO at once.",
    ],
    ["2", { holdsNone: true, stillLocked: true }, "This wallet has no ZANO to swap."],
    ["2", { stillLocked: true }, "Your ZANO is still locked. You can swap it once it unlocks."],
    ["2", { stillPending: true }, "Your ZANO isn't confirmed yet. You can swap it once it is."],
    ["2", { holdsNone: true, hasOtherAccounts: true }, "This account has no ZANO to swap."],
    ["2", {}, "Not enough ZANO to cover the network fee."],
    ["2", { maxAtomic: 10n ** 13n }, "No fee."],
    ["", {}, ""],
  ];
  for (const [amount, spendable, note] of cases) {
    assert.equal(swapShortfallNote(amount, { ...zano, ...spendable }), note);
  }
});

test("a malformed field of a reply doesn't affect the others", () => {
  // Known fields get their expected type or a neutral value: long text is cut to 2048 characters,
  // a bad `amount` becomes 0, and a number serving as an id becomes text. Unknown lists and
  // records are dropped. `JSON.parse` creates `__proto__` as an ordinary own key, which an object
  // literal wouldn't, so that row shows that such keys don't get through.
  const cases: [reply: unknown, typed: object][] = [
    [
      { status: 5, depositAddress: "a".repeat(3000) },
      { status: "", depositAddress: "a".repeat(2048) },
    ],
    [{ amount: "1e-7" }, { amount: "0.0000001" }],
    [
      { amount: "abc", amountTo: "12.50" },
      { amount: 0, amountTo: 12.5 },
    ],
    [
      { amount: -1, rate: -1 },
      { amount: 0, rate: -1 },
    ],
    [
      { id: 987, depositExtraId: 0 },
      { id: "987", depositExtraId: "0" },
    ],
    [
      { id: {}, hashOut: "ab" },
      { id: "", hashOut: null },
    ],
    [{ coinFrom: { coinCode: "USDT", x: 1 } }, { coinFrom: { coinCode: "USDT", network: "" } }],
    [
      { own: true, list: [1], record: {}, none: null },
      { own: true, none: null },
    ],
    [JSON.parse('{"__proto__": "x", "constructor": "x"}'), {}],
    [[], {}],
    ["<html>", {}],
  ];
  for (const [reply, typed] of cases) assert.deepEqual(typedSwapReply(reply), typed);
});

test("shortens a figure, but never to zero", () => {
  // Large figures keep 2 decimals and small ones more, so 0.00001234 stays readable instead of
  // becoming 0. Anything that isn't a positive finite number is shown as a dash.
  const cases: [value: number | undefined, text: string][] = [
    [1234.567, "1,234.57"],
    [1.23456, "1.2346"],
    [0.12345678, "0.123457"],
    [0.00001234, "0.00001234"],
    [100, "100"],
    ...[0, -1, NaN, Infinity, undefined].map((value) => [value, "—"] as [number, string]),
  ];
  for (const [value, text] of cases) assert.equal(formatSwapAmount(value), text);
});
