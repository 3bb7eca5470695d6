import assert from "node:assert/strict";
import { mock, test } from "node:test";
import { estimateMinedBlock } from "../../../../app/main/monero/sync/node-height.js";

test("the estimated block is mined, and at most a few days old", () => {
  // A hard fork at a known block, except for the last one.
  const mined: [date: number, height: number][] = [
    [Date.UTC(2018, 9, 18), 1_685_555],
    [Date.UTC(2019, 10, 30), 1_978_433],
    [Date.UTC(2020, 9, 17), 2_210_000],
    [Date.UTC(2022, 7, 13), 2_688_888],
    [Date.UTC(2023, 9, 18), 3_000_000],
  ];
  const aDay = 720;
  mock.timers.enable({ apis: ["Date"] });
  for (const [date, height] of mined) {
    mock.timers.setTime(date);
    const estimate = estimateMinedBlock();
    // The block was mined at an unknown time of that day.
    const age = height - estimate;
    assert.ok(age >= aDay && age < 5 * aDay, `${height}: ${estimate}`);
  }
});
