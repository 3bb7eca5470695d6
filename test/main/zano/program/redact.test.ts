/*
 * Checks the masking of secrets in program output on its own, from text and secrets to the text
 * shown.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { redactWalletOutput } from "../../../../app/main/zano/program/redact.js";

test("hides secrets, but keeps the words that show a wrong password", () => {
  const exit = "simplewallet exited before RPC became ready (exit 1).";
  // The longer secret has to win: replacing "hunter" first would turn "hunter2" into "***2" and
  // give away its end.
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
