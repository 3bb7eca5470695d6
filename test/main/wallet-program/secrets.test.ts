/*
 * Checks that secrets are removed from text before it is shown.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { redactSecrets } from "../../../app/main/wallet-program/secrets.js";

test("replaces secrets literally, wherever they occur", () => {
  // The dots and stars must not act as a pattern, which would also match "axbbc".
  assert.equal(redactSecrets("x a.b*c y axbbc a.b*c", "a.b*c"), "x *** y axbbc ***");
  assert.equal(redactSecrets("as it is", "", undefined, null), "as it is");
  assert.equal(redactSecrets(undefined, "secret"), "");
});

test("a password that is a word of the seed doesn't keep the seed from being found", () => {
  // Replacing "beta" first would leave "alpha *** gamma", in which the seed no longer occurs.
  assert.equal(redactSecrets("seed: alpha beta gamma", "beta", "alpha beta gamma"), "seed: ***");
});
