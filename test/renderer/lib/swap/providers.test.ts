import assert from "node:assert/strict";
import { test } from "node:test";
import { providerMeta } from "../../../../app/renderer/lib/swap/provider-look.js";
import { mapProviderStatus } from "../../../../app/renderer/lib/swap/provider-status.js";
import { getProviders, getQuotes } from "../../../../app/renderer/lib/swap/providers.js";

const PAIR = { coinFrom: "BTC", networkFrom: "BTC", coinTo: "ZANO", networkTo: "ZANO" };

test("the list of providers is kept, but not while the bridge stands in for all", async () => {
  const bridge = { id: "dazodadorozur" };
  const exolix = { id: "exolix" };
  const answers = [[bridge], [exolix, bridge], [bridge, exolix]];
  const swap2Providers = async () => ({ ok: true, data: { providers: answers.shift() } });
  Object.assign(globalThis, { zano: { swap2Providers } });
  assert.deepEqual(await getProviders(), [bridge]);
  assert.deepEqual(await getProviders(), [exolix, bridge]);
  assert.deepEqual(await getProviders(), [exolix, bridge]);
  assert.deepEqual(await getProviders({ force: true }), [bridge, exolix]);
});

test("a refusal keeps what tells it from others", async () => {
  const failure = { ok: false, error: "", code: "EXOLIX_KEY_MISSING" };
  Object.assign(globalThis, { zano: { swap2Quotes: async () => failure } });
  await assert.rejects(getQuotes({ ...PAIR, amount: "1" }), {
    message: "Quote fetch failed",
    code: "EXOLIX_KEY_MISSING",
    status: null,
    payload: null,
  });
});

test("a provider that isn't known can be shown all the same", () => {
  const { id, name, mono } = providerMeta("FixedFloat");
  assert.deepEqual([id, name, mono], ["fixedfloat", "Fixedfloat", "FI"]);
  assert.equal(providerMeta("EXOLIX").name, "Exolix");
  assert.equal(providerMeta("constructor").name, "Constructor");
});

test("a status that isn't known counts as waiting", () => {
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
