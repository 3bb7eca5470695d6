import assert from "node:assert/strict";
import { mock, test } from "node:test";
import { highestPossibleBlock } from "../../../../app/main/monero/sync/node-height.js";

test("a node can't have many more blocks than the chain had at the time", () => {
  // The day on which block 3,000,000 was mined.
  mock.timers.enable({ apis: ["Date"], now: Date.UTC(2023, 9, 18) });
  const highest = highestPossibleBlock();
  assert.ok(highest > 3_000_000 && highest < 3_050_000, String(highest));
});
