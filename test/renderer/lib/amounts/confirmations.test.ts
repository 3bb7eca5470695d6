/*
 * Checks the count of confirmations when heights and counts are numbers, text or missing.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { getConfirmations } from "../../../../app/renderer/lib/amounts/confirmations.js";

test("a transfer in the top block has one confirmation, one in no block has none", () => {
  // From height 100 to 109 the count is 109 - 100 + 1 = 10. The transfer's own count wins only if
  // larger, as 12 does and 3 doesn't.
  const cases: [transfer: object, topHeight: unknown, expected: number][] = [
    [{ height: 100 }, 100, 1],
    [{ height: 100 }, "109", 10],
    [{ height: 100 }, 99, 0],
    [{ height: 0 }, 5000, 0],
    [{ height: 100 }, null, 0],
    [{ height: 100, confirmations: 3 }, 109, 10],
    [{ height: 100, confirmations: 12 }, 109, 12],
    [{ confirmations: "4" }, undefined, 4],
    [{ confirmations: "" }, 7, 0],
  ];
  for (const [transfer, topHeight, expected] of cases) {
    assert.equal(getConfirmations(transfer, topHeight), expected, JSON.stringify(transfer));
  }
});
