// A text from outside can be crafted to keep a regular expression busy for minutes.
import assert from "node:assert/strict";
import { test } from "node:test";
import { readAmount } from "../app/renderer/lib/amounts/currency.js";
import { groupThousands } from "../app/renderer/lib/send/send-amount.js";
import { describeSendFailure } from "../app/renderer/zano/send/refusals.js";
import { parseSimplewalletMilestone } from "../app/renderer/zano/session/milestones.js";

/**
 * The texts nearly fit what their reader looks for, or fit it at great length. 150,000 ones and an
 * x, for instance, are an amount up to the last character, which can make a backtracking
 * expression try every shorter match as well.
 */
const readers: Record<string, [read: (text: string) => unknown, texts: string[]]> = {
  "a start's milestone": [
    parseSimplewalletMilestone,
    [`Starting in RPC server mode${"rpc".repeat(200_000)}`],
  ],
  "a refused payment": [
    (text) => describeSendFailure(new Error(text)),
    ["daemon returned ".repeat(60_000)],
  ],
  "an amount": [readAmount, [`${"1".repeat(150_000)}x`]],
  thousands: [groupThousands, ["1".repeat(150_000)]],
};

for (const [name, [read, texts]] of Object.entries(readers)) {
  test(`reads a long text quickly: ${name}`, () => {
    for (const text of texts) {
      const start = performance.now();
      read(text);
      // Reading in linear time stays far below two seconds, while quadratic work on 150,000
      // characters means some ten billion steps. The message is cut so that a failure doesn't
      // print the whole text.
      assert.ok(performance.now() - start < 2000, text.slice(0, 80));
    }
  });
}
