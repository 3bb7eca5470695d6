import assert from "node:assert/strict";
import { test } from "node:test";
import {
  bigIntToHex,
  formatUnits,
  hexToBigInt,
  MAX_UINT256,
  parseUnits,
  toAtomic,
  weiToEth,
} from "../../../app/main/ethereum/amounts.js";

test("reads an amount to the last unit, or refuses it", () => {
  const amounts = [
    ["0.015", 18, 15_000_000_000_000_000n],
    ["1000000", 6, 1_000_000_000_000n],
    [" 2.5 ", 1, 25n],
    ["007", 0, 7n],
    [`${MAX_UINT256}`, 0, MAX_UINT256],
  ] as const;
  for (const [text, decimals, atomic] of amounts) assert.equal(parseUnits(text, decimals), atomic);

  for (const text of ["1.", ".5", "-1", "+1", "1e18", "0x1", "1,000", "1 000", "", "١"]) {
    assert.throws(() => parseUnits(text), { message: "Invalid amount format" }, text);
  }
  const refused = [
    ["0.1234567", 6, "Amount has more than 6 decimal places"],
    ["5.0", 0, "Amount has more than 0 decimal places"],
    [`${MAX_UINT256 + 1n}`, 0, "Amount exceeds the uint256 range"],
    ["1", 37, "Invalid token decimals: 37"],
    ["1", 1.5, "Invalid token decimals: 1.5"],
  ] as const;
  for (const [text, decimals, message] of refused) {
    assert.throws(() => parseUnits(text, decimals), { message });
  }
});

test("writes amounts with every significant digit", () => {
  const written = [
    [1_500_000_000_000_000_000n, 18, "1.5"],
    [0n, 18, "0"],
    [1n, 18, "0.000000000000000001"],
    [42n, 0, "42"],
    [1_200n, 2, "12"],
    [MAX_UINT256, 0, `${MAX_UINT256}`],
  ] as const;
  for (const [atomic, decimals, text] of written) assert.equal(formatUnits(atomic, decimals), text);
  assert.equal(weiToEth(1_500_000_000_000_000_000n, { trim: false }), "1.500000000000000000");
  assert.throws(() => formatUnits(-1n), { message: "Atomic amount must not be negative" });
});

test("accepts only whole and possible amounts from outside", () => {
  const read = [" 0x1b1ae4d6e2ef500000 ", "0xFf", " 42 ", 7, MAX_UINT256].map(toAtomic);
  assert.deepEqual(read, [500_000_000_000_000_000_000n, 255n, 42n, 7n, MAX_UINT256]);
  const refused = [
    [1.5, "Atomic amount is not a safe integer"],
    [2 ** 53, "Atomic amount is not a safe integer"],
    ["0x", "Invalid atomic amount"],
    ["0X1", "Invalid atomic amount"],
    ["-5", "Invalid atomic amount"],
    ["", "Invalid atomic amount"],
    [null, "Invalid atomic amount"],
    [-5, "Atomic amount must not be negative"],
    [`${MAX_UINT256 + 1n}`, "Atomic amount exceeds the uint256 range"],
  ] as const;
  for (const [value, message] of refused) assert.throws(() => toAtomic(value), { message });
});

test("accepts only hexadecimal numbers from endpoints", () => {
  assert.deepEqual(["0x0", "0x000fF"].map(hexToBigInt), [0n, 255n]);
  for (const value of ["", "0x", "0X1", "12", "0x1g", 5, null]) {
    assert.throws(() => hexToBigInt(value), { message: `Invalid hex quantity: ${String(value)}` });
  }
  assert.deepEqual([0n, 255n].map(bigIntToHex), ["0x0", "0xff"]);
  assert.throws(() => bigIntToHex(-1n), RangeError);
});
