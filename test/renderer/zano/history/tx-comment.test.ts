/*
 * Checks the cleaning of messages in both directions: notes sent along with a payment, and
 * comments received with one.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  cleanIncomingComment,
  isUnreadableComment,
  messageMatchesNote,
  outgoingComment,
} from "../../../../app/renderer/zano/history/tx-comment.js";

test("sends a note only if the user chose to, and never cuts a character in half", () => {
  assert.equal(outgoingComment("private", false), "");
  assert.equal(outgoingComment("   ", true), "");
  assert.equal(outgoingComment(` ${"a".repeat(201)}`, true), "a".repeat(200));
  const family = "👨‍👩‍👧";
  // The emoji takes eight UTF-16 units, and 195 + 8 = 203 exceeds 200, so it is dropped whole.
  assert.equal(outgoingComment(`${"a".repeat(195)}${family}!`, true), "a".repeat(195));
});

test("removes characters that could disguise a received message", () => {
  // Limits are 1000 characters and 20 lines, ellipsis included. In the last case, 16 lines of 61
  // characters make 976, and 23 more plus the ellipsis reach 1000.
  const cases = [
    ["a\r\nb\tc\u2028d", "a\nb c\nd"],
    ["\n\n pay \u202Eeno\u202C \u0007me \n\n\n\n now\n ", "pay eno me\n\nnow"],
    ["\u0000\uFEFF\u0085", ""],
    ["secret \uFFFD\uFFFD", ""],
    [{ toString: () => "text" }, ""],
    ["x".repeat(1000), "x".repeat(1000)],
    ["x".repeat(1001), `${"x".repeat(999)}…`],
    ["line\n".repeat(25), `${"line\n".repeat(19)}line…`],
    [`${"x".repeat(60)}\n`.repeat(20), `${`${"x".repeat(60)}\n`.repeat(16)}${"x".repeat(23)}…`],
  ] as const;
  for (const [raw, expected] of cases) assert.equal(cleanIncomingComment(raw), expected);
  assert.ok(isUnreadableComment("secret \uFFFD"));
});

test("recognises a message that repeats a note, whatever its spacing", () => {
  assert.ok(messageMatchesNote("for\n the  boat ", "for the boat"));
  // Both texts are empty after trimming, yet nothing must count as a repeated note.
  assert.equal(messageMatchesNote("", " "), false);
});
