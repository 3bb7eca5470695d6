/*
 * Runs the password check on accepted and refused passwords, and expects the message to name
 * whichever forbidden character comes first.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { findZanoPasswordProblem } from "../../app/contract/zano-password.js";

test("names the first thing that a new Zano wallet's password can't contain", () => {
  // Order matters: "café noir" has a forbidden letter before its space, so the letter is named.
  const cases = {
    "": "",
    "correct-horse,(7)": "",
    "correct horse é": "spaces",
    "Winter2027\u00a0": "spaces",
    "Winter\u200b2027": "invisible characters",
    "caf\u00e9 noir": "the letter \u00e9",
    "cafe\u0301": "the letter e\u0301",
    "back\\slash": "the character \\",
    "key\u{1f511}": "the character \u{1f511}",
  };
  for (const [password, refused] of Object.entries(cases)) {
    // An accepted password has "" here, which is falsy, so `problem` stays "".
    const problem = refused && `The password can't contain ${refused}.`;
    assert.equal(findZanoPasswordProblem("The password", password), problem);
  }
});
