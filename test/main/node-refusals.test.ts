/*
 * Checks that runs of whitespace and control characters become single spaces, and that 300
 * characters are cut to 160, dots included.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { shortLine } from "../../app/main/node-refusals.js";

test("shortens a node's reason to one line", () => {
  assert.equal(shortLine(" out\u0000\n  of\tgas "), "out of gas");
  const long = shortLine("no\n".repeat(100));
  assert.equal(long.length, 160);
  assert.match(long, /^no no .*\.\.\.$/);
});
