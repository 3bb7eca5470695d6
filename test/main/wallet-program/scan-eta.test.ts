/*
 * Checks how the remaining time of a scan is estimated from readings of its height. `follow` feeds
 * one estimator in order and returns its last estimate, with `at` to ask again later without a new
 * reading.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { createScanEta, NO_ESTIMATE } from "../../../app/main/wallet-program/scan-eta.js";

/** Readings as [second, height, target]. */
function follow(...readings: [number, number, number?][]) {
  const eta = createScanEta();
  const estimates = readings.map(([s, height, target]) => eta.sample(height, target, s * 1000));
  return { last: estimates.at(-1)!, at: (second: number) => eta.estimate(second * 1000) };
}

test("gives an estimate once the readings span long enough", () => {
  // The height rises by 100 every 3 seconds. Three readings span 6 seconds, which is too short.
  // Four give 300 blocks in 9 seconds, so the 10,000 that remain take 300,000 ms.
  const rising: [number, number, number][] = [0, 3, 6, 9].map((s) => [
    s,
    1000 + (s / 3) * 100,
    11_300,
  ]);
  assert.equal(follow(...rising.slice(0, 3)).last.etaMs, null);
  const { last } = follow(...rising);
  assert.deepEqual(last, {
    etaMs: (10_000 / 300) * 9000,
    blocksRemaining: 10_000,
    blocksPerSec: 300 / 9,
  });
  // Ten seconds would be long enough, but two readings are too few.
  const two = follow([0, 100, 500], [10, 200, 500]).last;
  assert.deepEqual(two, { ...NO_ESTIMATE, blocksRemaining: 300 });
});

test("an empty chain gives no estimate, but its target is kept", () => {
  // The second reading has no target, so the earlier one counts: 900 - 500 = 400.
  const { last } = follow([0, 0, 900], [3, 500]);
  assert.deepEqual(last, { ...NO_ESTIMATE, blocksRemaining: 400 });
});

test("a height that stops rising loses its estimate, then everything", () => {
  // The last rise is at second 10. At 39 the estimate still stands, at 41 only the remaining 600
  // blocks do, and at 85, 46 seconds after the last reading, nothing is left.
  const run = follow([0, 100, 900], [5, 200, 900], [10, 300, 900], [39, 300, 900]);
  assert.notEqual(run.last.etaMs, null);
  assert.deepEqual(run.at(41), { ...NO_ESTIMATE, blocksRemaining: 600 });
  assert.deepEqual(run.at(85), NO_ESTIMATE);
});

test("a lower height, a clock set back or a long gap starts over", () => {
  const before: [number, number, number][] = [
    [0, 100, 900],
    [5, 200, 900],
    [10, 300, 900],
  ];
  // In order: the height falls from 300 to 50, the clock goes from 10 back to 9, and 46 seconds
  // pass without a reading.
  for (const next of [
    [12, 50, 900],
    [9, 400, 900],
    [56, 400, 900],
  ] as [number, number, number][]) {
    assert.equal(follow(...before, next).last.blocksPerSec, null);
  }
});

test("a scan at its target needs no more time", () => {
  // The height is above the target, yet the remaining blocks are 0 and not negative.
  const run = follow([0, 905, 900], [20, 905, 900], [40, 905, 900]);
  assert.deepEqual(follow([0, 905, 900]).last, { ...NO_ESTIMATE, etaMs: 0, blocksRemaining: 0 });
  // Whatever is still going on there, it isn't about to end.
  assert.deepEqual(run.last, { ...NO_ESTIMATE, blocksRemaining: 0 });
});
