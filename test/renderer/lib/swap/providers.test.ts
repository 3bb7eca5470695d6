/*
 * Checks how answers and names from providers are turned into something the page can show.
 * Unfamiliar names and statuses must get a usable fallback.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { providerMeta } from "../../../../app/renderer/lib/swap/provider-names.js";
import { mapProviderStatus } from "../../../../app/renderer/lib/swap/provider-status.js";
import { preflightProviderPay } from "../../../../app/renderer/lib/swap/providers.js";

const PAIR = { coinFrom: "BTC", networkFrom: "BTC", coinTo: "ZANO", networkTo: "ZANO" };

test("an error keeps the status that tells an answer from none", async () => {
  // The call resolves even on failure; the rejection must carry over the 503.
  const failure = { ok: false, error: "", status: 503 };
  Object.assign(globalThis, { zano: { swap2PayPreflight: async () => failure } });
  await assert.rejects(preflightProviderPay({ ...PAIR, provider: "exolix", amount: "1" }), {
    message: "Payout check failed",
    status: 503,
  });
});

test("an unknown provider can still be shown", () => {
  const { name, mono } = providerMeta("FixedFloat");
  assert.deepEqual([name, mono], ["Fixedfloat", "FI"]);
  assert.equal(providerMeta("EXOLIX").name, "Exolix");
  // Plain objects inherit a `constructor` property, so a careless table lookup would find a
  // function here.
  assert.equal(providerMeta("constructor").name, "Constructor");
});

test("an unknown status counts as waiting", () => {
  // Step 0 and not terminal: the order goes on being followed. Case is ignored, and an expired
  // order has no step, hence -1.
  const { stepIndex, terminal, ok } = mapProviderStatus("partially_paid");
  assert.deepEqual([stepIndex, terminal, ok], [0, false, true]);
  assert.equal(mapProviderStatus("Sending").stepIndex, 3);
  assert.deepEqual(mapProviderStatus("expired"), {
    phase: "expired",
    stepIndex: -1,
    terminal: true,
    ok: false,
  });
});
