import assert from "node:assert/strict";
import { test } from "node:test";
import {
  formatUnits,
  MAX_UINT256,
  toAtomic,
  weiToEth,
} from "../../../app/main/ethereum/amounts.js";
import { bigIntToHex, hexToBigInt } from "../../../app/main/ethereum-rpc/quantities.js";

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
  for (const decimals of [37, 1.5]) {
    const message = `Invalid token decimals: ${decimals}`;
    assert.throws(() => formatUnits(1n, decimals), { message });
  }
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
    assert.throws(() => hexToBigInt(value), { message: "Invalid hex quantity" });
  }
  assert.deepEqual([0n, 255n].map(bigIntToHex), ["0x0", "0xff"]);
  assert.throws(() => bigIntToHex(-1n), RangeError);
});
