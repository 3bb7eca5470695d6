import assert from "node:assert/strict";
import { test } from "node:test";
import { btcToSats, MAX_SATOSHIS, satsToBtc, toSats } from "../../../app/main/bitcoin/amounts.js";

test("reads an amount in BTC to the last satoshi, or refuses it", () => {
  const amounts = [
    ["0.015", 1_500_000n],
    [" 1.5 ", 150_000_000n],
    ["007.00000001", 700_000_001n],
    ["21000000", MAX_SATOSHIS],
  ] as const;
  for (const [text, sats] of amounts) assert.equal(btcToSats(text), sats);

  for (const text of [".5", "5.", "-1", "1e3", "1,000", "", "١"]) {
    assert.throws(() => btcToSats(text), { message: "Invalid amount format" }, text);
  }
  assert.throws(() => btcToSats("0.123456789"), /more than 8 decimal places/);
  assert.throws(() => btcToSats("21000000.00000001"), /exceeds the 21,000,000 BTC supply cap/);
});

test("writes satoshis as BTC", () => {
  const written = [150_000_000n, 0n, 1n, 100_000_000n].map((sats) => satsToBtc(sats));
  assert.deepEqual(written, ["1.5", "0", "0.00000001", "1"]);
  assert.equal(satsToBtc(100_000_000n, { trim: false }), "1.00000000");
  assert.throws(() => satsToBtc(-1n), /must not be negative/);
});

test("accepts only whole and possible amounts of satoshis from outside", () => {
  assert.deepEqual([toSats(" 42 "), toSats(7), toSats(MAX_SATOSHIS)], [42n, 7n, MAX_SATOSHIS]);
  const refused = [
    [1.5, "Satoshi amount is not a safe integer"],
    [2 ** 53, "Satoshi amount is not a safe integer"],
    ["-5", "Invalid satoshi amount"],
    [null, "Invalid satoshi amount"],
    [-5, "Satoshi amount must not be negative"],
    [`${MAX_SATOSHIS + 1n}`, "Satoshi amount exceeds the supply cap"],
  ] as const;
  for (const [value, message] of refused) assert.throws(() => toSats(value), { message });
});
