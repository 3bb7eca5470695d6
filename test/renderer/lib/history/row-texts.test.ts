/*
 * Checks the status and tone of a payment at the edges of its confirmation count.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { describeConfirmations } from "../../../../app/renderer/lib/history/row-texts.js";

test("a payment is pending until its first confirmation, and then counts up to the last it needs", () => {
  const cases: [confirmations: number, status: string, tone?: string][] = [
    [-1, "Pending", "warning"],
    [0, "Pending", "warning"],
    [1, "1/6 conf"],
    [5, "5/6 conf"],
    [6, "Confirmed"],
    [900, "Confirmed"],
  ];
  for (const [confirmations, status, tone] of cases) {
    // With 6 needed, 5 still gives "5/6 conf", while 6 and 900 both give "Confirmed" without a
    // tone.
    const described = describeConfirmations(confirmations, 6);
    assert.deepEqual([described.status, described.tone], [status, tone]);
  }
});
