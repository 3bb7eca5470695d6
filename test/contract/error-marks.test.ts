import assert from "node:assert/strict";
import { test } from "node:test";
import { isSendOutcomeUnknown, markSendOutcomeUnknown } from "../../app/contract/error-marks.js";

test("marks a message only once", () => {
  const marked = markSendOutcomeUnknown("  timed out ");
  assert.equal(marked, "[SEND_OUTCOME_UNKNOWN] timed out");
  assert.equal(markSendOutcomeUnknown(marked), marked);
  assert.equal(markSendOutcomeUnknown(undefined), "[SEND_OUTCOME_UNKNOWN]");
  assert.equal(isSendOutcomeUnknown(new Error(`transfer: ${marked}`)), true);
  assert.equal(isSendOutcomeUnknown(marked), true);
  for (const other of [null, undefined, "timed out", new Error("x"), { message: 1 }]) {
    assert.equal(isSendOutcomeUnknown(other), false);
  }
});
