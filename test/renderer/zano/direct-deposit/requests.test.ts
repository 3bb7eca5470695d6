/*
 * Runs the direct-deposit requests against a fake `zano` whose methods answer from one shared
 * table. A test puts an answer under a method's name, calls the request, and then looks at the
 * cache, the change listeners or the outage flag. Those live in the imported modules and carry
 * over from test to test, so the two cache tests use different wallet addresses.
 */
import assert from "node:assert/strict";
import { test } from "node:test";

const answers: Record<string, unknown> = {};
Object.assign(globalThis, {
  zano: new Proxy(
    {},
    {
      // The table is read when the method is called, so a later change doesn't reach a request
      // under way. A promise in the table keeps its call open until it resolves.
      get: (_, method: string) => async () => {
        if (answers[method] instanceof Error) throw answers[method];
        return answers[method];
      },
    },
  ),
});

/**
 * Static imports would run before the assignment above; these wait until `zano` exists.
 */
const { getCachedDd, onDdChange } =
  await import("../../../../app/renderer/zano/direct-deposit/cache.js");
const { ddDisable, ddEnable, ddHealth, ddRefresh, ddStatus, isServiceDown, onServiceDownChange } =
  await import("../../../../app/renderer/zano/direct-deposit/requests.js");
const { state } = await import("../../../../app/renderer/zano/state.js");

const fail = (status: number | null) => ({ ok: false, error: "No", status });
/**
 * Expected in `known`: 50 basis points are 0.5 percent, which with the base of 2 makes 2.5. The
 * zero floor and zero minimum come out as 0.3 and 5.
 */
const account = {
  userId: "1",
  addresses: { btc: "bc1", "USDT-ETH": "0x1", BCH: "" },
  fee: { base_percent: 2, floor_usd: 0, markup_bps: 50 },
  minSwapUsd: "0",
};
const known = {
  enabled: true,
  addresses: { BTC: "bc1", ETH: "", USDT_ETH: "0x1", USDC_ETH: "", BCH: "" },
  terms: { feePercent: 2.5, feeFloorUsd: 0.3, minSwapUsd: 5 },
};

test("caches an answer for its wallet, and drops one that arrives after the page has left the wallet", async () => {
  state.walletAddress = "ZxA";
  answers.zavarDdEnable = { ok: true, data: account };
  assert.deepEqual(await ddEnable("ZxA", "Savings"), { ok: true, data: undefined });

  const late = ddEnable("ZxA", "Savings");
  const lateRefusal = ((answers.zavarDdEnable = fail(429)), ddEnable("ZxA", "Savings"));
  answers.zavarDdRefresh = { ok: true, data: { min_swap_usd: 7, swaps: [{ id: 1 }] } };
  const lateSwaps = ddRefresh("ZxA");
  state.walletAddress = "ZxB";
  assert.deepEqual(await Promise.all([late, lateRefusal, lateSwaps]), [null, null, null]);
  assert.equal(getCachedDd("ZxB"), undefined);
  // The 7 comes from the late refresh: its caller got null, yet the wallet that asked keeps the
  // answer.
  assert.deepEqual(getCachedDd("ZxA"), { ...known, terms: { ...known.terms, minSwapUsd: 7 } });
});

test("stays off whatever answers arrive late, and keeps its addresses", async () => {
  state.walletAddress = "ZxC";
  answers.zavarDdStatus = { ok: true, data: { enabled: true, proxyConfigured: true, account } };
  await ddStatus("ZxC");
  assert.deepEqual(getCachedDd("ZxC"), known);
  let changes = 0;
  onDdChange(() => changes++);
  await ddStatus("ZxC");
  assert.equal(changes, 0);

  answers.zavarDdDisable = { ok: true };
  answers.zavarDdRefresh = { ok: true, data: { addresses: { BTC: "bc1" } } };
  await ddDisable();
  await ddRefresh("ZxC");
  assert.equal(changes, 2);
  const { enabled, addresses } = getCachedDd("ZxC")!;
  assert.deepEqual([enabled, addresses.BTC], [false, "bc1"]);

  // Without a configured proxy the cached entry goes, even though the answer says enabled.
  answers.zavarDdStatus = { ok: true, data: { enabled: true, proxyConfigured: false } };
  await ddStatus("ZxC");
  assert.equal(getCachedDd("ZxC"), undefined);
});

test("counts only real outages, and goes by the latest request", async () => {
  const told: boolean[] = [];
  onServiceDownChange((isDown) => told.push(isDown));
  const refresh = (answer: unknown) => {
    answers.zavarDdRefresh = answer;
    return ddRefresh("ZxA");
  };
  for (const status of [429, null]) await refresh(fail(status));
  assert.equal(isServiceDown(), false);
  for (const answer of [fail(0), fail(502), fail(503), new Error("The line is cut")]) {
    await refresh(answer);
    assert.equal(isServiceDown(), true);
    // This request only reads the configuration, so it says nothing about the service.
    await ddStatus("ZxA");
    assert.equal(isServiceDown(), true);
    answers.zavarDdHealth = { ok: true, data: { up: true } };
    await ddHealth();
    assert.equal(isServiceDown(), false);
  }
  // The older request fails only after a newer one has succeeded, so its failure must not count.
  let giveUp = (_answer: unknown) => {};
  const hanging = refresh(new Promise((resolve) => (giveUp = resolve)));
  await refresh({ ok: true, data: {} });
  giveUp(fail(0));
  await hanging;
  assert.equal(isServiceDown(), false);
  // Four outages, each told once as down and once as up.
  assert.equal(told.length, 8);
});
