import assert from "node:assert/strict";
import { test } from "node:test";
import { combineTiers } from "../../../../app/main/ethereum/fees/combine.js";
import {
  tiersFromFeeHistory,
  tiersFromGasPrice,
  tiersFromPriorityFee,
} from "../../../../app/main/ethereum/fees/ladders.js";
import type { FeeLadder } from "../../../../app/main/ethereum/model.js";

const GWEI = 10n ** 9n;
const hex = (wei: bigint) => `0x${wei.toString(16)}`;
const gwei = (figure: number) => BigInt(Math.round(figure * 1e9));

/** A ladder in gwei: the base fee, then tip and max fee of the slow, the normal and the fast tier. */
function ladder(baseFee: number | null, ...tiers: [number, number][]): FeeLadder {
  const [slow, normal, fast] = tiers.map(([tip, max]) => ({
    maxPriorityFeePerGas: gwei(tip),
    maxFeePerGas: gwei(max),
  }));
  assert.ok(slow && normal && fast);
  return { baseFeeWei: baseFee === null ? null : gwei(baseFee), slow, normal, fast };
}

const history = (baseFee: bigint, ...rows: unknown[]) => ({
  baseFeePerGas: [hex(99n * GWEI), hex(baseFee)],
  reward: rows,
});

test("the tiers add the middle tip of the last blocks to the base fee of the next one", () => {
  const rows = [9, 3, 1, 1000, 5, 2, 8, 4, 7, 6].map((tip) =>
    [gwei(tip), gwei(tip + 1), gwei(tip + 2)].map(hex),
  );
  assert.deepEqual(
    tiersFromFeeHistory(history(10n * GWEI, ["0x1", "0x1"], null, ...rows)),
    ladder(10, [5, 25], [6, 26], [7, 27]),
  );
  const empty = ["0x0", "0x0", "0x0"];
  const lowest = [0.01, 20.01] as [number, number];
  assert.deepEqual(
    tiersFromFeeHistory(history(10n * GWEI, empty)),
    ladder(10, lowest, lowest, lowest),
  );
  const falling = [3, 2, 1].map((tip) => hex(gwei(tip)));
  assert.deepEqual(tiersFromFeeHistory(history(GWEI, falling)), ladder(1, [3, 5], [3, 5], [3, 5]));
});

test("ignores a fee history that can't be read", () => {
  const unusable = [
    null,
    {},
    history(GWEI),
    history(GWEI, [], []),
    history(GWEI, ["0x1", "0x1", 1]),
    { baseFeePerGas: [], reward: [["0x1", "0x1", "0x1"]] },
  ];
  for (const each of unusable) assert.equal(tiersFromFeeHistory(each), null, JSON.stringify(each));
});

test("builds tiers from a suggested tip or a gas price as well", () => {
  const suggested = (tip: number) =>
    tiersFromPriorityFee({ maxPriorityFeePerGasWei: gwei(tip), baseFeeWei: 10n * GWEI });
  assert.deepEqual(suggested(2), ladder(10, [1, 21], [2, 22], [4, 24]));
  assert.deepEqual(suggested(0), ladder(10, [0.01, 20.01], [0.01, 20.01], [0.02, 20.02]));
  assert.deepEqual(tiersFromGasPrice(10n * GWEI), ladder(null, [1, 10], [1, 12.5], [1, 15]));
  const lowest = gwei(0.005);
  const { slow } = tiersFromGasPrice(lowest);
  assert.deepEqual(slow, { maxPriorityFeePerGas: lowest, maxFeePerGas: lowest });
});

test("builds no tiers from implausible data", () => {
  const tip = 10n * GWEI;
  const highest = (50_000n * GWEI - tip) / 2n;
  const rows = [hex(tip), hex(tip), hex(tip)];
  assert.equal(tiersFromFeeHistory(history(highest, rows))?.fast.maxFeePerGas, 50_000n * GWEI);
  const implausible = { code: "bad-fee", message: /^Network fee data is implausibly high/ };
  assert.throws(() => tiersFromFeeHistory(history(highest + 1n, rows)), implausible);
  assert.throws(() => tiersFromGasPrice(50_000n * GWEI + 1n), implausible);
  assert.throws(() => tiersFromGasPrice(0n), { code: "bad-fee", message: "Invalid gas price" });
});

test("a wrong endpoint hardly moves the fee", () => {
  const usual = ladder(10, [1, 21], [2, 22], [3, 23]);
  const higher = ladder(12, [2, 26], [3, 27], [4, 28]);
  const wild = ladder(1000, [100, 2100], [200, 2200], [300, 2300]);
  const priced = ladder(null, [1, 10], [1, 12.5], [1, 15]);
  assert.deepEqual(combineTiers([priced]), priced);
  assert.deepEqual(combineTiers([usual, higher]), ladder(12, [1, 25], [2, 26], [3, 27]));
  assert.deepEqual(combineTiers([priced, usual]), ladder(10, [1, 21], [1, 21], [1, 21]));
  assert.equal(combineTiers([priced, priced]).baseFeeWei, null);
  assert.deepEqual(combineTiers([wild, usual, higher]), higher);
  assert.deepEqual(combineTiers([usual, priced, wild]), ladder(10, [1, 21], [2, 22], [3, 23]));
});
