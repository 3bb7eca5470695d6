/*
 * Checks that integers too large for a JavaScript number survive JSON in both directions: parsing
 * returns them as strings of digits, and writing takes them as bigints.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  parseJsonExactIntegers,
  stringifyJsonExactIntegers,
} from "../../../app/main/wallet-program/exact-json.js";

test("returns integers that a number would round as strings of digits", () => {
  // The limit is 2 ** 53 - 1 = 9007199254740991, which stays a number, while 9007199254740993
  // becomes a string. Anything with a fraction or an exponent stays a number, even when it rounds.
  // Digits inside strings, also after escaped quotes, must be left alone.
  const cases: [string, unknown][] = [
    ["9007199254740993", "9007199254740993"],
    ["-9007199254740993", "-9007199254740993"],
    ["9007199254740991", 9007199254740991],
    ["1e16", 1e16],
    ["10000000000000000.0", 1e16],
    ["0.12345678901234567890", 0.12345678901234568],
    ['{"a":[1,{"b":12345678901234567890}]}', { a: [1, { b: "12345678901234567890" }] }],
    ['{"a": 12345678901234567890}', { a: "12345678901234567890" }],
    ["[1,12345678901234567890]", [1, "12345678901234567890"]],
    ["[-12345678901234567890]", ["-12345678901234567890"]],
    [
      String.raw`["9007199254740993","\"9007199254740993\\",9007199254740993]`,
      ["9007199254740993", '"9007199254740993\\', "9007199254740993"],
    ],
  ];
  for (const [text, value] of cases) assert.deepEqual(parseJsonExactIntegers(text), value, text);
});

test("invalid JSON stays invalid", () => {
  // Putting quotes around long digits without checking their place would turn the first two of the
  // long cases into valid JSON.
  for (const text of ["", "09007199254740993", "{9007199254740993:1}", "[9007199254740993"]) {
    assert.throws(() => parseJsonExactIntegers(text), SyntaxError, text);
  }
});

test("writes bigints with every digit, and everything else as JSON.stringify does", () => {
  const amount = 18_446_744_073_709_551_615n;
  const plain = { text: '"amount":"12"\n', list: [null, undefined, 1.5, true], none: undefined };
  // The closing brace is cut off and the amount added by hand, so `amount` has to be the last key.
  // The text in `plain` looks like such a field and must come out unchanged.
  assert.equal(
    stringifyJsonExactIntegers({ ...plain, amount }),
    `${JSON.stringify(plain).slice(0, -1)},"amount":18446744073709551615}`,
  );
});
