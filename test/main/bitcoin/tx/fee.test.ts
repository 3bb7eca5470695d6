import assert from "node:assert/strict";
import { test } from "node:test";
import type { AddressType } from "../../../../app/contract/records/bitcoin.js";
import { estimateFeeToSatPerVb, feeForVsize } from "../../../../app/main/bitcoin/tx/fee.js";
import { estimateVsize, type InputCounts } from "../../../../app/main/bitcoin/tx/sizes.js";

test("calculates the sizes of the usual transactions", () => {
  const cases: [InputCounts, AddressType[], vsize: number][] = [
    [{ wpkh: 1 }, ["wpkh", "wpkh"], 141],
    [{ wpkh: 1 }, ["wpkh"], 110],
    [{ pkh: 1 }, ["pkh", "pkh"], 226],
    [{ "sh-wpkh": 1 }, ["sh", "wpkh"], 165],
    [{ wpkh: 253 }, ["wpkh"], 17_248],
    [{}, ["tr"], 53],
  ];
  for (const [inputs, outputs, vsize] of cases) assert.equal(estimateVsize(inputs, outputs), vsize);
});

test("calculates the fee to the satoshi for every rate that a user can type", () => {
  assert.equal(feeForVsize(110, 1.1), 121n);
  assert.equal(feeForVsize(141, 1.1), 156n);
  for (let hundredths = 100; hundredths <= 1_000; hundredths++) {
    for (const vsize of [100, 110, 141, 178, 226, 17_248]) {
      const exact = BigInt(Math.ceil((vsize * hundredths) / 100));
      const rate = Number(
        `${Math.floor(hundredths / 100)}.${String(hundredths % 100).padStart(2, "0")}`,
      );
      assert.equal(feeForVsize(vsize, rate), exact, `${vsize} vB at ${rate}`);
    }
  }
});

test("refuses rates that no node relays or that must be a mistake", () => {
  assert.equal(feeForVsize(141, 2_000), 282_000n);
  const tooLow = "Fee rate must be at least 1 sat/vB";
  const refusals: [rate: number, message: string][] = [
    [0.5, tooLow],
    [NaN, tooLow],
    [Infinity, tooLow],
    [2_000.01, "Fee rate of 2000.01 sat/vB is above the wallet's limit of 2000 sat/vB"],
  ];
  for (const [rate, message] of refusals) {
    assert.throws(() => feeForVsize(141, rate), { code: "bad-fee-rate", message });
  }
});

test("turns a server's estimate in BTC per 1000 bytes into a rate of at least 1", () => {
  const cases: [estimate: unknown, rate: number][] = [
    [0.00002, 2],
    [0.00001234, 2],
    [0.000005, 1],
    [0.0001, 10],
    [0, 1],
    [-1, 1],
    ["none", 1],
    [null, 1],
  ];
  for (const [estimate, rate] of cases) assert.equal(estimateFeeToSatPerVb(estimate), rate);
});
