import assert from "node:assert/strict";
import { test } from "node:test";
import {
  markSendOutcomeUnknown,
  SEND_OUTCOME_UNKNOWN_TOKEN,
} from "../../../../app/contract/error-marks.js";
import { withoutSendOutcomeToken } from "../../../../app/renderer/lib/send/send-outcome.js";

test("removes the marker of a lost reply from a text for the user", () => {
  const marked = markSendOutcomeUnknown("the reply was lost");
  assert.equal(
    withoutSendOutcomeToken(`${marked}\n${SEND_OUTCOME_UNKNOWN_TOKEN}`),
    "the reply was lost",
  );
});
