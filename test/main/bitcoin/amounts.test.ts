import assert from "node:assert/strict";
import { test } from "node:test";
import { MAX_SATOSHIS, satsToBtc, toSats } from "../../../app/main/bitcoin/amounts.js";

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
