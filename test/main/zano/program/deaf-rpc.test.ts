/*
 * Checks when unanswered probes, noted together with the scan passes finished meanwhile, make a
 * server count as deaf.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { createDeafRpcDetector } from "../../../../app/main/zano/program/deaf-rpc.js";

test("a server is deaf when scan passes finish but no probe is answered", () => {
  const deafAfter = (...passes: number[]) => {
    const detector = createDeafRpcDetector();
    return passes.map((count) => detector.note("unanswered", count)).at(-1);
  };
  // Four unanswered probes with three passes in all are enough here; two passes, or only three
  // probes with 27 passes, aren't.
  assert.equal(deafAfter(1, 1, 1, 1), true);
  assert.equal(deafAfter(0, 0, 0, 3), true);
  assert.equal(deafAfter(0, 0, 0, 2), false);
  assert.equal(deafAfter(9, 9, 9), false);

  const detector = createDeafRpcDetector();
  for (let i = 0; i < 3; i++) detector.note("unanswered", 3);
  // A skipped probe neither counts nor resets, whereas an answered one starts everything over.
  assert.equal(detector.note("skipped", 3), false);
  assert.equal(detector.note("unanswered", 0), true);
  assert.equal(detector.note("answered", 9), false);
  assert.equal(detector.note("unanswered", 9), false);
});
