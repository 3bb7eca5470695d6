/*
 * Checks the conversions between the text of an amount field, coins and dollars. Typed text is
 * kept even if it is unclear, and reading it as coins then gives an empty string instead of a
 * guess. Dollars and limits are cut, whereas estimates are rounded.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  coinsOfDollars,
  coinsOfText,
  describeUnreadable,
  dollarsOfCoins,
  editAmount,
  floorForField,
  roundForField,
} from "../../../../../app/renderer/lib/swap-view/form/amount-text.js";

test("keeps a typed comma, and cuts off surplus decimals", () => {
  // Adds each key to the text that the previous key left, as typing in a field would.
  const type = (keys: string, decimals = 8) =>
    [...keys].reduce((text, key) => editAmount(text + key, decimals), "");
  const typed = ["1,5", "1,000", "0.123456789", "0,123456789"].map((keys) => type(keys));
  assert.deepEqual(typed, ["1,5", "1,000", "0.12345678", "0,12345678"]);
  assert.equal(type("12.349", 2), "12.34");
});

test("keeps an unclear amount, and explains the problem", () => {
  const cases: [typed: string, kept: string, told: RegExp][] = [
    ["1,000", "1,000", /^A comma can mean thousands or decimals/],
    ["1,234.5", "1,234.5", /^A comma can mean/],
    ["20/5", "20/5", /^Write the amount using only digits/],
    ["20。5", "20。5", /^Write the amount using only digits/],
    ["1e5", "1e5", /^Write the amount using only digits/],
    ["1.000,5", "1.000,5", /^A comma can mean/],
    ["0,125", "0,125", /^$/],
    [" 1,5 ", "1,5", /^$/],
    [" 0.5 ", "0.5", /^$/],
  ];
  for (const [typed, kept, told] of cases) {
    const text = editAmount(typed, 8);
    assert.equal(text, kept);
    assert.match(describeUnreadable(text), told);
    // A case without a message has to be readable as coins, with a point in place of its comma.
    // The others give an empty string.
    assert.equal(coinsOfText(text), told.source === "^$" ? kept.replace(",", ".") : "");
  }
});

test("dollars converted from coins never buy more coins than that", () => {
  // 1.2345 × 60000.5 is 74070.617…, and rounding that up to 74070.62 would buy slightly more than
  // 1.2345 coins.
  for (const [coins, price, dollars] of [
    ["0.5", 60_000, "30000.00"],
    ["1.2345", 60_000.5, "74070.61"],
    ["0.0009718", 87_430.17, "84.96"],
    ["0.00000001", 60_000, "0.00"],
  ] as const) {
    assert.equal(dollarsOfCoins(coins, price), dollars);
    assert.ok(Number(coinsOfDollars(dollars, price)) <= Number(coins));
  }
  assert.equal(coinsOfDollars("30000.00", 60_000), "0.5");
  assert.equal(coinsOfDollars("30000.00", null), "");
});

test("rounds an estimate for its field, and cuts a limit", () => {
  const rounded = ["1234.5678", "12.345678", "0.123456789", "999.99995", "0.00000012", ""];
  assert.deepEqual(rounded.map(roundForField), [
    "1234.57",
    "12.3457",
    "0.12345679",
    "1000",
    "0.00000012",
    "",
  ]);
  // 0.29 must stay whole although 0.29 × 100 is 28.999… in floating point, and 1e-7 is written
  // without an exponent.
  const cut = [1234.567, 1.23456789, 0.29, 1e-7, 0].map(floorForField);
  assert.deepEqual(cut, ["1234.56", "1.2345", "0.29", "0.0000001", ""]);
});
