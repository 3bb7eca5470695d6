/*
 * Checks that the kept end of a program's output shows no part of a secret, and that lines are
 * passed on only when complete.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  createLineReader,
  createOutputTail,
} from "../../../app/main/wallet-program/output-tail.js";
import { redactSecrets } from "../../../app/main/wallet-program/secrets.js";

test("leaves no piece of a secret where the output is cut", () => {
  const password = "hunter2".repeat(50);
  let secrets = [password];
  const tail = createOutputTail((text) => redactSecrets(text, ...secrets));
  // The password has 350 characters, so these lines far exceed the 32,000 that are kept and the
  // cut can fall inside one.
  for (let i = 0; i < 1000; i++) tail.append(`${password}\n`);
  assert.doesNotMatch(tail.shown(), /hunter/);

  // Must run before the secrets are forgotten, as later calls can no longer recognise them.
  tail.redact();
  secrets = [];
  tail.append("x".repeat(40_000));
  assert.equal(tail.shown().length, 32_000);
  tail.append("\n");
  assert.doesNotMatch(tail.shown(), /hunter/);
});

test("reads a line whole that arrives in pieces", () => {
  const read = createLineReader();
  assert.deepEqual(["at hei", "ght 12", "34\nat", " height 5\n"].map(read), [
    "",
    "",
    "at height 1234\n",
    "at height 5\n",
  ]);
});
