import assert from "node:assert/strict";
import { test } from "node:test";
import {
  assertFeeAllowed,
  feeReasons,
  gweiText,
  serializeReason,
} from "../../../../app/main/ethereum/fees/policy.js";

const GWEI = 10n ** 9n;
const ETHER = 10n ** 18n;

test("signs no fee above the limits", () => {
  const highest = { maxFeePerGas: 2_000n * GWEI, maxPriorityFeePerGas: 500n * GWEI };
  assertFeeAllowed(highest);
  assert.throws(() => assertFeeAllowed({ ...highest, maxFeePerGas: 2_000n * GWEI + GWEI / 4n }), {
    code: "fee-refused",
    message:
      "The network fee for this transaction is up to 2,000.25 gwei per gas. The wallet does not sign above 2,000 gwei.",
    feeRefusal: {
      code: "max-fee-per-gas-too-high",
      maxFeePerGas: "2000250000000",
      limitWei: "2000000000000",
    },
  });
  const both = { maxFeePerGas: 3_000n * GWEI, maxPriorityFeePerGas: 501n * GWEI };
  assert.throws(() => assertFeeAllowed(both), {
    message:
      "The priority fee for this transaction is 501 gwei per gas. The wallet does not sign above 500 gwei.",
  });
});

test("asks about an unusual fee, with the reasons", () => {
  const fee = {
    type: "eth",
    maxFeePerGas: 300n * GWEI,
    maxCostWei: ETHER / 50n,
    valueWei: ETHER / 5n,
  } as const;
  assert.deepEqual(feeReasons(fee), []);
  const unusual = {
    ...fee,
    maxFeePerGas: fee.maxFeePerGas + 1n,
    maxCostWei: fee.maxCostWei + 1n,
  };
  assert.deepEqual(feeReasons(unusual).map(serializeReason), [
    { code: "fee-total-high", feeWei: "20000000000000001", limitWei: "20000000000000000" },
    { code: "fee-per-gas-high", maxFeePerGas: "300000000001", limitWei: "300000000000" },
    {
      code: "fee-share-high",
      feeWei: "20000000000000001",
      amountWei: "200000000000000000",
      limitPercent: 10,
    },
  ]);
  const codes = (more: object) => feeReasons({ ...unusual, ...more }).map(({ code }) => code);
  assert.deepEqual(codes({ type: "token", valueWei: 0n }), ["fee-total-high", "fee-per-gas-high"]);
  assert.deepEqual(codes({ type: "call", expectedCostWei: 1n }), ["fee-per-gas-high"]);
  assert.deepEqual(codes({ type: "call", totalShown: true }), ["fee-per-gas-high"]);
});

test("truncates figures in gwei to hundredths", () => {
  const texts = {
    "2,000": 2_000n * GWEI,
    "0.25": GWEI / 4n,
    "1.5": (3n * GWEI) / 2n,
    "1.05": 1_050_000_000n,
    "1,234,567.89": 1_234_567_891_000_000n,
    "0": 5_000_000n,
  };
  for (const [text, wei] of Object.entries(texts)) assert.equal(gweiText(wei), text);
});
