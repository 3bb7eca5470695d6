import assert from "node:assert/strict";
import { test } from "node:test";
import * as mainProcess from "../../../../app/main/send-outcome.js";
import {
  isSendOutcomeUnknown,
  markSendOutcomeUnknown,
  SEND_OUTCOME_UNKNOWN_TOKEN,
  withoutSendOutcomeToken,
} from "../../../../app/renderer/lib/send/send-outcome.js";

test("the page knows the main process's mark, and takes it out for the user", () => {
  const marked = mainProcess.markSendOutcomeUnknown("the reply was lost");
  assert.ok(isSendOutcomeUnknown(new Error(`failed: ${marked}`)));
  assert.equal(markSendOutcomeUnknown(marked), marked);
  assert.equal(
    withoutSendOutcomeToken(`${marked}\n${SEND_OUTCOME_UNKNOWN_TOKEN}`),
    "the reply was lost",
  );
  for (const error of [null, undefined, {}, new Error("refused")]) {
    assert.equal(isSendOutcomeUnknown(error), false);
  }
});
