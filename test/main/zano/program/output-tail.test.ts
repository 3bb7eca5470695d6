/*
 * Checks what becomes of the program's raw output: secrets are masked, a bounded tail is kept for
 * display, and pieces are joined into whole lines.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  createLineReader,
  createOutputTail,
} from "../../../../app/main/zano/program/output-tail.js";
import { redactWalletOutput } from "../../../../app/main/zano/program/redact.js";

test("secrets are hidden, and the words that tell of a wrong password stay", () => {
  const exit = "simplewallet exited before RPC became ready (exit 1).";
  // Text, secrets, expected result. A secret is masked except where it forms part of a phrase that
  // marks a wrong password.
  const cases: [string, string[], string][] = [
    ["pass: hunter2, hunter", ["hunter", "hunter2"], "pass: ***, ***"],
    ["password, invalid password", ["password"], "***, invalid password"],
    [`${exit} 1`, ["1"], `${exit} ***`],
    ["[ZANO_WRONG_PASSWORD] ZANO", ["ZANO"], "[ZANO_WRONG_PASSWORD] ***"],
    ["an invalid password 7", ["invalid password 7"], "an ***"],
    ["invalid passwords", ["password"], "invalid ***s"],
  ];
  for (const [text, secrets, shown] of cases) {
    assert.equal(redactWalletOutput(text, ...secrets), shown);
  }
});

test("no piece of a secret is left where the output is cut", () => {
  const password = "hunter2".repeat(50);
  let secrets = [password];
  // The secrets are passed as a function, so the tail sees the later change to the variable.
  const tail = createOutputTail(() => secrets);
  for (let i = 0; i < 1000; i++) tail.append(`${password}\n`);
  assert.doesNotMatch(tail.shown(), /hunter/);
  // 350 characters and a line break, 1,000 times; the total counts text that is no longer kept.
  assert.equal(tail.received(), 351_000);

  // Masks what is already stored, so the password must stay hidden even after the list of secrets
  // is emptied.
  tail.redact();
  secrets = [];
  tail.append("x".repeat(40_000));
  assert.equal(tail.shown().length, 32_000);
  tail.append("\n");
  assert.doesNotMatch(tail.shown(), /hunter/);
});

test("a line that arrives in pieces is read whole", () => {
  const read = createLineReader();
  // An unfinished line is held back and yields "". Otherwise "at height 12" would be read as a
  // height of 12 instead of 1234.
  assert.deepEqual(["at hei", "ght 12", "34\nat", " height 5\n"].map(read), [
    "",
    "",
    "at height 1234\n",
    "at height 5\n",
  ]);
});
