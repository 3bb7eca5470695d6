import assert from "node:assert/strict";
import { test } from "node:test";
import {
  formatDuration,
  formatScanEta,
  formatSince,
} from "../../../../app/renderer/lib/sync/scan-format.js";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const notTimes = [null, undefined, NaN, -1, "600000" as unknown as number];

test("formats durations", () => {
  const cases: [number, string][] = [
    [0, "under a minute"],
    [44_999, "under a minute"],
    [45_000, "1 min"],
    [59 * MINUTE, "59 min"],
    [89 * MINUTE, "1 h"],
    [23 * HOUR, "23 h"],
    [23.5 * HOUR, "over a day"],
  ];
  for (const [ms, words] of cases) assert.equal(formatDuration(ms), words);
  for (const value of notTimes) assert.equal(formatDuration(value), "");
});

test("formats elapsed times", () => {
  assert.equal(formatSince(1000, 10_999), "just now");
  assert.equal(formatSince(1000, 11_000), "under a minute ago");
  assert.equal(formatSince(0, 4 * MINUTE), "4 min ago");
  assert.equal(formatSince(undefined, 4 * MINUTE), "");
});

test("formats estimates of the remaining time", () => {
  const cases: [number, string][] = [
    [0, "finishing up"],
    [59_999, "under a minute left"],
    [MINUTE, "~1 min left"],
    [9 * MINUTE, "~9 min left"],
    [37 * MINUTE, "~35 min left"],
    [89 * MINUTE, "~90 min left"],
    [90 * MINUTE, "~2 h left"],
    [24 * HOUR, "over a day left"],
  ];
  for (const [ms, words] of cases) assert.equal(formatScanEta(ms), words);
  for (const value of notTimes) assert.equal(formatScanEta(value), "");
});
