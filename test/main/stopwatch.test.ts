/*
 * Moves a clock by hand and checks how long the stopwatch says that something has been seen.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { createStopwatch } from "../../app/main/stopwatch.js";

const MINUTE_MS = 60_000;

test("times what is seen again and again, and starts over after a reset or a long gap", () => {
  let now = 1_800_000_000_000;
  const stopwatch = createStopwatch(() => now);
  const seeAfter = (minutes: number) => {
    now += minutes * MINUTE_MS;
    return stopwatch.see("refused") / MINUTE_MS;
  };
  // A gap of 5 minutes continues the count, 0 + 1 + 5 = 6, while gaps of 7 or -60 minutes start it
  // over at 0.
  assert.deepEqual([seeAfter(0), seeAfter(1), seeAfter(5)], [0, 1, 6]);
  assert.deepEqual([seeAfter(7), seeAfter(1)], [0, 1], "the computer slept");
  assert.deepEqual([seeAfter(-60), seeAfter(1)], [0, 1], "its clock was set back");
  stopwatch.reset("refused");
  assert.equal(seeAfter(1), 0);
});
